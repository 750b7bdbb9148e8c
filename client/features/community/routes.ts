/*
 * Declares the routes for the template gallery, the blog and the page of a single template. Each
 * entry pairs a path with a page that is loaded on demand and with `meta` values such as access,
 * texts and title. The two gallery pages also take their scroll restoring from `galleryReturns`.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { galleryReturns } from './gallery/gallery-returns.ts'

/**
 * The pattern `:section(styles)` accepts just that one word. `/community/styles` therefore opens
 * the gallery, while `/community/styles/abc` goes to the last entry with `abc` as its `packId`.
 */
export const communityRoutes: readonly AppRoute[] = [
  {
    path: '/community/:section(styles)',
    name: 'community-browse',
    // The import sits in a function, so the page's code isn't fetched before the route is visited.
    component: () => import('./gallery/TemplatesPage.vue'),
    meta: {
      access: 'visitors',
      guestFeature: 'style_packs',
      texts: ['pages.community'],
      backLabel: 'communityStyles',
      title: 'labels.pageName.communityStyles',
      tourPage: 'COMMUNITY',
      description:
        'Browse Kestova video templates — animated graphics for your clips, made by players, searchable and sorted the way you want them.',
      blockedForMinors: true,
      restoredScroll: galleryReturns.styles.restoredScroll,
    },
  },
  {
    path: '/blog',
    name: 'blog',
    component: () => import('./gallery/BlogPage.vue'),
    meta: {
      access: 'anyone',
      texts: ['pages.community', 'pages.resources', 'social'],
      backLabel: 'communityArticles',
      title: 'labels.pageName.communityArticles',
      description: 'The Kestova blog — news, updates and long-form writing from the Kestova team.',
      blockedForMinors: true,
      restoredScroll: galleryReturns.articles.restoredScroll,
    },
  },
  {
    path: '/community/styles/:packId',
    name: 'community-style-pack',
    component: () => import('./pack/CommunityStylePackPage.vue'),
    meta: {
      access: 'visitors',
      guestFeature: 'style_packs',
      texts: ['pages.community', 'social', 'toast'],
      backLabel: 'stylePack',
      title: 'labels.pageName.stylePack',
      tourPage: 'COMMUNITY',
      description:
        'A community video template for Kestova clips — preview it, add it to your templates, or fork it in the desktop app.',
      blockedForMinors: true,
    },
  },
]
