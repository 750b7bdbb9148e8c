import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const activityRoutes: readonly AppRoute[] = [
  {
    path: '/activities',
    name: 'activities',
    component: () => import('./list/ActivitiesPage.vue'),
    meta: {
      access: 'visitors',
      texts: ['pages.activities'],
      dormantFeature: 'activities',
      backLabel: 'activities',
      title: 'Activities',
    },
  },
  {
    path: '/activities/:idOrSlug',
    name: 'activity-detail',
    component: () => import('./detail/ActivityPage.vue'),
    props: true,
    meta: {
      access: 'visitors',
      texts: ['pages.activities', 'toast'],
      dormantFeature: 'activities',
      backLabel: 'activity',
      title: 'Activity',
    },
  },
  {
    path: '/activities/:idOrSlug/bracket',
    name: 'activity-bracket',
    component: () => import('./bracket/BracketPage.vue'),
    props: true,
    meta: {
      access: 'visitors',
      texts: ['pages.activities'],
      dormantFeature: 'activities',
      backLabel: 'bracket',
      title: 'Tournament Bracket',
    },
  },
  {
    path: '/activities/:id/manage',
    name: 'activity-manage',
    component: () => import('./manage/ManagePage.vue'),
    props: true,
    meta: {
      access: 'account',
      texts: ['pages.activities', 'social', 'toast'],
      dormantFeature: 'activities',
      title: 'Manage Activity',
    },
  },
]
