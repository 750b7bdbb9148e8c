/*
 * Declares the page of a shared clip, which anyone may open; the token in the path reaches it as a
 * prop.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const sharedClipRoutes: readonly AppRoute[] = [
  {
    path: '/clips/shared/:shareToken',
    name: 'shared-clip',
    component: () => import('./SharedClipPage.vue'),
    props: true,
    meta: {
      access: 'anyone',
      texts: ['pages.sharedClip', 'pages.addContent', 'social'],
      title: 'labels.pageTitle.sharedClip',
    },
  },
]
