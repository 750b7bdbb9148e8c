import { redirects } from './core/navigation/redirects.ts'
import type { AppRoute } from './core/navigation/route-meta.ts'
import { settingsRoutes } from './core/navigation/settings-routes.ts'
import { activityRoutes } from './features/activities/routes.ts'
import { captionStudioRoutes } from './features/caption-studio/routes.ts'
import { capturesRoutes } from './features/captures/routes.ts'
import { communityRoutes } from './features/community/routes.ts'
import { createProfileRoutes } from './features/create-profile/routes.ts'
import { exploreRoutes } from './features/explore/routes.ts'
import { feedRoutes } from './features/feed/routes.ts'
import { galleryRoutes } from './features/gallery/routes.ts'
import { gameRoutes } from './features/game/routes.ts'
import { hashtagRoutes } from './features/hashtag/routes.ts'
import { managementRoutes } from './features/management/routes.ts'
import { notFoundRoutes } from './features/not-found/routes.ts'
import { notificationsRoutes } from './features/notifications/routes.ts'
import { placeholder } from './features/placeholder/index.ts'
import { pathlumeRoutes } from './features/pathlume/routes.ts'
import { playlistsRoutes } from './features/playlists/routes.ts'
import { postRoutes } from './features/post/routes.ts'
import { profileRoutes } from './features/profile/routes.ts'
import { reviewsRoutes } from './features/reviews/routes.ts'
import { sharedClipRoutes } from './features/shared-clip/routes.ts'
import { signInRoutes } from './features/sign-in/routes.ts'
import { styleEditorRoutes } from './features/style-editor/routes.ts'

// Pages still to come, one group a feature. A feature that arrives takes its group along into its own `routes.ts`.

const landingRoutes: readonly AppRoute[] = [
  { path: '/', name: 'home', component: placeholder, meta: { access: 'visitors', frame: 'bare' } },
]

const blogRoutes: readonly AppRoute[] = [
  {
    path: '/blog',
    name: 'blog',
    component: placeholder,
    props: { section: 'articles' },
    meta: {
      access: 'anyone',
      texts: ['pages.community'],
      backLabel: 'communityArticles',
      title: 'Blog',
      description: 'The Kestova blog — news, updates and long-form writing from the Kestova team.',
      blockedForMinors: true,
    },
  },
  {
    path: '/blog/create',
    name: 'create-blog-post',
    component: placeholder,
    meta: { access: 'account', texts: ['pages.blog'], title: 'Write a Blog Post' },
  },
  {
    path: '/blog/edit/:postId',
    name: 'edit-blog-post',
    component: placeholder,
    meta: { access: 'account', texts: ['pages.blog'], title: 'Edit Blog Post' },
  },
  {
    path: '/resources/bookmarks',
    name: 'resources-bookmarks',
    component: placeholder,
    meta: { access: 'account', backLabel: 'bookmarks', title: 'Bookmarks' },
  },
  {
    path: '/resources/:slug',
    name: 'resources-article',
    component: placeholder,
    meta: { access: 'anyone', backLabel: 'article', title: 'Article' },
  },
]

const assistantRoutes: readonly AppRoute[] = [
  {
    path: '/mcp',
    name: 'mcp',
    component: placeholder,
    meta: {
      access: 'visitors',
      title: 'Kestova MCP',
      description:
        'Connect your coding or chat assistant to Kestova — it reads your own clips and moments and queues overlay renders that you approve, free on every account.',
    },
  },
]

const creatorRoutes: readonly AppRoute[] = [
  {
    path: '/creators',
    name: 'creators',
    component: placeholder,
    meta: {
      access: 'visitors',
      frame: 'bare',
      texts: ['pages.creators'],
      webOnly: true,
      title: 'Creator Program',
      description: 'Join the free Kestova creator program and grow with the players who watch your clips.',
    },
  },
  {
    path: '/creators/apply',
    name: 'creators-apply',
    component: placeholder,
    meta: {
      access: 'account',
      frame: 'bare',
      texts: ['pages.creators'],
      webOnly: true,
      title: 'Apply to the creator program',
      robots: 'noindex',
    },
  },
]

const careerRoutes: readonly AppRoute[] = [
  {
    path: '/careers',
    name: 'careers',
    component: placeholder,
    meta: {
      access: 'visitors',
      texts: ['pages.careers'],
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
    meta: { access: 'visitors', texts: ['pages.careers'], title: 'Careers' },
  },
  {
    path: '/management/jobs/create',
    name: 'create-job-posting',
    component: placeholder,
    meta: { access: 'account', texts: ['pages.careers'], title: 'New Job Posting' },
  },
  {
    path: '/management/jobs/edit/:id',
    name: 'edit-job-posting',
    component: placeholder,
    meta: { access: 'account', texts: ['pages.careers'], title: 'Edit Job Posting' },
  },
]

export const routes: readonly AppRoute[] = [
  ...captionStudioRoutes,
  ...capturesRoutes,
  ...communityRoutes,
  ...feedRoutes,
  ...galleryRoutes,
  ...gameRoutes,
  ...hashtagRoutes,
  ...notificationsRoutes,
  ...pathlumeRoutes,
  ...playlistsRoutes,
  ...profileRoutes,
  ...reviewsRoutes,
  ...sharedClipRoutes,
  ...signInRoutes,
  ...styleEditorRoutes,

  ...landingRoutes,
  ...postRoutes,
  ...activityRoutes,
  ...createProfileRoutes,
  ...exploreRoutes,
  ...blogRoutes,
  ...assistantRoutes,
  ...creatorRoutes,
  ...managementRoutes,
  ...careerRoutes,

  ...settingsRoutes,
  ...redirects,
  ...notFoundRoutes,
]
