import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { placeholder } from '../placeholder/index.ts'

export const postRoutes: readonly AppRoute[] = [
  {
    path: '/posts/:idOrSlug',
    name: 'post',
    component: () => import('./PostPage.vue'),
    meta: { access: 'anyone', texts: ['social', 'follows', 'toast'], backLabel: 'post', title: 'Post' },
  },
  {
    path: '/clips/shared/:shareToken',
    name: 'shared-clip',
    component: placeholder,
    meta: { access: 'visitors', title: 'Shared clip' },
  },
]
