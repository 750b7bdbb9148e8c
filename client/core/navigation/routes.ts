/*
 * Maps the client's addresses to pages that load when first opened. Besides plain pages the table
 * takes in the settings routes, the redirects, and two addresses without a page of their own,
 * whose guard sends the player to their profile. What a page demands or offers stands in its
 * `meta`, which the router's guards and hooks read during navigation; names are what redirects and
 * guards aim at, so renaming a route means changing those too.
 */
import type { LocationQuery, NavigationGuard, RouteLocationNormalized, RouteRecordRaw } from 'vue-router'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { exploreReturn } from './explore-return.ts'
import { redirects } from './redirects.ts'
import { nothing, settingsRoutes } from './settings-routes.ts'

/** Stands in the place of every page that is still to come; a page moves in by its own import here. */
const placeholder = () => import('../../features/placeholder/PlaceholderPage.vue')

/**
 * Makes a guard for addresses that mean "my profile" without naming the player. `query` decides
 * what the profile is opened with: /profile hands on what it was given, while
 * /dashboard/playlists-reviews asks for the ratings tab, so for a player called mirelle it leads
 * to /profile/mirelle?tab=ratings. With `replace` the target overwrites the current history entry
 * instead of adding one. Since the guard answers with another location in both cases, the route's
 * own component is never shown.
 */
const ownProfile =
  (query: (to: RouteLocationNormalized) => LocationQuery, replace: boolean): NavigationGuard =>
  (to) => {
    // Read anew at each navigation, because this module is loaded before anybody is known and the
    // player may change later. The router runs `beforeEnter` after its global guards, so
    // navigationGuard has had its turn by now. A missing or empty name leads to the feed, as the
    // profile's path can't be built without one.
    const displayName = useAuthenticationStore().currentUser?.displayName
    // Going by route name lets the router encode the display name, so one with a space or a slash
    // still fills a single part of the path.
    return displayName
      ? { name: 'user-profile', params: { displayName }, query: query(to), replace }
      : { name: 'feed', replace }
  }

/**
 * The router ranks paths by how specific they are, not by their order here: /reviews/add wins over
 * /reviews/:slug, and /blog/create needs no special place. Where two patterns look alike, their
 * expressions keep them apart: /community/styles is a page here, while /community/reviews fits
 * only the redirect. Names must be unique, because a later route with the same name takes the
 * place of the earlier one.
 */
export const routes: readonly RouteRecordRaw[] = [
  { path: '/', name: 'home', component: placeholder },
  {
    path: '/feed',
    name: 'feed',
    component: placeholder,
    meta: { backLabel: 'feed', title: 'Feed', tourPage: 'FEED' },
  },
  {
    path: '/notifications',
    name: 'notifications',
    // The import stands inside a function, so the page's code is fetched only when somebody first
    // goes there. If that fails, the error reaches the router's `onError`, which calls
    // recoverFromMissingChunk.
    component: () => import('../../features/notifications/NotificationsPage.vue'),
    meta: { backLabel: 'notifications', title: 'Notifications' },
  },
  { path: '/login', name: 'login', component: () => import('../../features/sign-in/LoginPage.vue') },
  {
    path: '/hashtag/:tag',
    name: 'hashtag',
    component: placeholder,
    meta: { backLabel: 'hashtag', title: 'Hashtag' },
  },
  {
    path: '/clips/shared/:shareToken',
    name: 'shared-clip',
    component: placeholder,
    meta: { title: 'Shared clip' },
  },
  {
    path: '/posts/:idOrSlug',
    name: 'post',
    component: placeholder,
    meta: { backLabel: 'post', title: 'Post' },
  },
  {
    path: '/reviews/add',
    name: 'add-review',
    component: placeholder,
    meta: { title: 'Write a Review' },
  },
  {
    path: '/reviews/:slug',
    name: 'review',
    component: placeholder,
    meta: { backLabel: 'review', title: 'Review' },
  },
  {
    path: '/discover/weekly-update',
    name: 'weekly-update',
    component: placeholder,
    meta: { backLabel: 'weeklyUpdate', title: 'Weekly News Update' },
  },
  {
    path: '/pathlume',
    name: 'pathlume',
    component: placeholder,
    meta: {
      dormantFeature: 'pathlume',
      backLabel: 'pathlume',
      title: 'Pathlume',
      description:
        'Swipe to find your next favorite game. Pathlume learns your taste and surfaces games you will actually want to play.',
    },
  },
  {
    path: '/pathlume/coop/:partnerId',
    name: 'pathlume-coop',
    component: placeholder,
    meta: { dormantFeature: 'pathlume', title: 'Co-Op Swipe' },
  },
  {
    path: '/activities',
    name: 'activities',
    component: placeholder,
    meta: { dormantFeature: 'activities', backLabel: 'activities', title: 'Activities' },
  },
  {
    path: '/activities/:idOrSlug',
    name: 'activity-detail',
    component: placeholder,
    meta: { dormantFeature: 'activities', backLabel: 'activity', title: 'Activity' },
  },
  {
    path: '/activities/:idOrSlug/bracket',
    name: 'activity-bracket',
    component: placeholder,
    meta: { dormantFeature: 'activities', backLabel: 'bracket', title: 'Tournament Bracket' },
  },
  {
    path: '/activities/:id/manage',
    name: 'activity-manage',
    component: placeholder,
    meta: { dormantFeature: 'activities', title: 'Manage Activity' },
  },
  {
    path: '/games/external/:externalGameId',
    name: 'external-game-details',
    component: placeholder,
    meta: { backLabel: 'game', title: 'Game Details' },
  },
  {
    path: '/content',
    name: 'content',
    // The redirect from /captures leads here by the name `content` and brings its query along. It
    // matches that path alone, so the caption studio below /captures is still reached directly.
    component: () => import('../../features/captures/ContentPage.vue'),
    meta: { backLabel: 'content', title: 'Content', tourPage: 'CONTENT' },
  },
  {
    path: '/captures/:clipId/captions',
    name: 'caption-studio',
    component: placeholder,
    meta: { title: 'Caption Studio' },
  },
  {
    path: '/content/styles/:packId',
    name: 'style-pack-editor',
    component: placeholder,
    meta: { title: 'Template Editor' },
  },
  {
    path: '/profile/:displayName',
    name: 'user-profile',
    component: placeholder,
    meta: { backLabel: 'profile', title: 'Profile' },
  },
  {
    path: '/playlists/create',
    name: 'create-playlist',
    component: placeholder,
    meta: { title: 'Create Playlist' },
  },
  {
    path: '/playlists/:playlistId',
    name: 'playlist-details',
    component: placeholder,
    meta: { backLabel: 'playlist', title: 'Playlist' },
  },
  {
    path: '/explore',
    name: 'explore',
    component: placeholder,
    meta: {
      backLabel: 'explore',
      title: 'Explore',
      tourPage: 'COMMUNITY',
      description:
        'Explore Kestova — trending clips and screenshots, players, playlists and game reviews from across the community.',
      blockedForMinors: true,
      restoresScroll: exploreReturn.restoresScroll,
    },
  },
  {
    path: '/community/:section(styles)',
    name: 'community-browse',
    component: placeholder,
    meta: {
      backLabel: 'communityStyles',
      title: 'Templates',
      tourPage: 'COMMUNITY',
      description:
        'Browse Kestova video templates — animated graphics for your clips, made by players, searchable and sorted the way you want them.',
      blockedForMinors: true,
    },
  },
  {
    path: '/blog',
    name: 'blog',
    component: placeholder,
    props: { section: 'articles' },
    meta: {
      backLabel: 'communityArticles',
      title: 'Blog',
      description: 'The Kestova blog — news, updates and long-form writing from the Kestova team.',
      blockedForMinors: true,
    },
  },
  {
    path: '/community/styles/:packId',
    name: 'community-style-pack',
    component: placeholder,
    meta: {
      backLabel: 'stylePack',
      title: 'Template',
      tourPage: 'COMMUNITY',
      description:
        'A community video template for Kestova clips — preview it, add it to your templates, or fork it in the desktop app.',
      blockedForMinors: true,
    },
  },
  {
    path: '/mcp',
    name: 'mcp',
    component: placeholder,
    meta: {
      title: 'Kestova MCP',
      description:
        'Connect your coding or chat assistant to Kestova — it reads your own clips and moments and queues overlay renders that you approve, free on every account.',
    },
  },
  {
    path: '/creators',
    name: 'creators',
    component: placeholder,
    meta: {
      webOnly: true,
      title: 'Creator Program',
      description: 'Join the free Kestova creator program and grow with the players who watch your clips.',
    },
  },
  {
    path: '/creators/apply',
    name: 'creators-apply',
    component: placeholder,
    meta: { webOnly: true, title: 'Apply to the creator program', robots: 'noindex' },
  },
  { path: '/authorize', name: 'authorize', component: () => import('../../features/sign-in/OidcCallbackPage.vue') },
  {
    path: '/confirm-email',
    name: 'confirm-email',
    // `noindex` asks search engines to leave the page out of their results. The not-found page
    // adds `follow`, which lets them still go after its links.
    component: () => import('../../features/sign-in/ConfirmEmailPage.vue'),
    meta: { title: 'Confirm email', robots: 'noindex' },
  },
  {
    path: '/create-profile',
    name: 'create-profile',
    component: placeholder,
    meta: { title: 'Create Profile' },
  },
  {
    path: '/management',
    name: 'management',
    component: placeholder,
    meta: { backLabel: 'management', title: 'Management' },
  },
  {
    path: '/blog/create',
    name: 'create-blog-post',
    component: placeholder,
    meta: { title: 'Write a Blog Post' },
  },
  {
    path: '/blog/edit/:postId',
    name: 'edit-blog-post',
    component: placeholder,
    meta: { title: 'Edit Blog Post' },
  },
  {
    path: '/management/jobs/create',
    name: 'create-job-posting',
    component: placeholder,
    meta: { title: 'New Job Posting' },
  },
  {
    path: '/management/jobs/edit/:id',
    name: 'edit-job-posting',
    component: placeholder,
    meta: { title: 'Edit Job Posting' },
  },
  {
    path: '/resources/bookmarks',
    name: 'resources-bookmarks',
    component: placeholder,
    meta: { backLabel: 'bookmarks', title: 'Bookmarks' },
  },
  {
    path: '/resources/:slug',
    name: 'resources-article',
    component: placeholder,
    meta: { backLabel: 'article', title: 'Article' },
  },
  {
    path: '/careers',
    name: 'careers',
    component: placeholder,
    meta: {
      backLabel: 'careers',
      title: 'Careers',
      description:
        'Join the team building Kestova — open roles in engineering, design, and community for a gaming platform built by gamers.',
    },
  },
  {
    path: '/careers/:id',
    name: 'careers-detail',
    component: placeholder,
    meta: { title: 'Careers' },
  },

  { path: '/profile', name: 'my-profile', component: nothing, beforeEnter: ownProfile((to) => to.query, false) },
  ...settingsRoutes,
  {
    path: '/dashboard/playlists-reviews',
    component: nothing,
    beforeEnter: ownProfile(() => ({ tab: 'ratings' }), true),
  },

  ...redirects,

  // Every shared widget in its states, for those who build screens.
  ...(import.meta.env.DEV
    ? [{ path: '/gallery', name: 'gallery', component: () => import('../../features/gallery/GalleryPage.vue') }]
    : []),
  {
    path: '/:catchAll(.*)*',
    name: 'not-found',
    // Catches whatever no other route matches, including /gallery outside development. The
    // repeated param splits the path at its slashes, so /no/such/page gives ['no', 'such',
    // 'page']. As this is a page and not a redirect, the address stays as the visitor typed it.
    component: () => import('../../features/not-found/NotFoundPage.vue'),
    meta: { title: 'Page Not Found', robots: 'noindex, follow' },
  },
]
