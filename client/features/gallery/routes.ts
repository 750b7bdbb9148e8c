import type { AppRoute } from '../../core/navigation/route-meta.ts'

/** Every shared widget in its states, for those who build screens. */
export const galleryRoutes: readonly AppRoute[] = import.meta.env.DEV
  ? [
      {
        path: '/gallery',
        name: 'gallery',
        component: () => import('./GalleryPage.vue'),
        meta: { access: 'anyone', texts: ['achievements', 'follows', 'pages.profile', 'toast'], title: 'Gallery' },
      },
    ]
  : []
