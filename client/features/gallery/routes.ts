import type { AppRoute } from '../../core/navigation/route-meta.ts'

/** A page with every shared widget in its states, for developers. */
export const galleryRoutes: readonly AppRoute[] = import.meta.env.DEV
  ? [
      {
        path: '/gallery',
        name: 'gallery',
        component: () => import('./GalleryPage.vue'),
        meta: { access: 'anyone', texts: ['achievements', 'follows', 'pages.profile', 'toast'], title: '' },
      },
    ]
  : []
