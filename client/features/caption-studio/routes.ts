/*
 * Registers the page for captioning a single clip; its code is loaded on demand, and the clip's id
 * reaches it as a prop.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const captionStudioRoutes: readonly AppRoute[] = [
  {
    path: '/captures/:clipId/captions',
    name: 'caption-studio',
    component: () => import('./CaptionStudioPage.vue'),
    props: true,
    meta: {
      access: 'guests',
      frame: 'bare',
      texts: ['pages.captures', 'pages.content', 'pages.captionStudio', 'toast'],
      title: 'labels.pageTitle.captionStudio',
    },
  },
]
