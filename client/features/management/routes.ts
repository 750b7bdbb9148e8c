import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const managementRoutes: readonly AppRoute[] = [
  {
    path: '/management',
    name: 'management',
    component: () => import('./ManagementPage.vue'),
    meta: {
      access: 'account',
      texts: [
        'pages.management',
        'pages.mgmt',
        'pages.metrics',
        'pages.blog',
        'pages.careers',
        'pages.addContent',
        'pages.captures.stylePacks',
        'toast',
      ],
      backLabel: 'management',
      title: 'labels.pageName.management',
    },
  },
]
