/*
 * Gives a post one address for its id and its slug, open to anyone.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const postRoutes: readonly AppRoute[] = [
  {
    path: '/posts/:idOrSlug',
    name: 'post',
    component: () => import('./PostPage.vue'),
    props: true,
    meta: { access: 'anyone', texts: ['social', 'follows', 'toast'], backLabel: 'post', title: 'labels.pageName.post' },
  },
]
