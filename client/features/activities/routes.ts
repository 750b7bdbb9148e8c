/*
 * Declares the routes of the activity list, detail, bracket and management pages. The lazy imports
 * keep the code of a page out of the first load until somebody visits it. The list, detail and
 * bracket routes have the access level "visitors", while managing has "account". Only the list
 * route restores a scroll position, which it takes from the activitiesReturn object.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { activitiesReturn } from './list/activities-return.ts'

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
      title: 'labels.pageName.activities',
      restoredScroll: activitiesReturn.restoredScroll,
    },
  },
  {
    path: '/activities/:idOrSlug',
    name: 'activity-detail',
    // Since props is true, the page receives idOrSlug as a prop, so both names must change
    // together.
    component: () => import('./detail/ActivityPage.vue'),
    props: true,
    meta: {
      access: 'visitors',
      texts: ['pages.activities', 'toast'],
      dormantFeature: 'activities',
      backLabel: 'activity',
      title: 'labels.pageName.activity',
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
      title: 'labels.pageTitle.bracket',
    },
  },
  {
    path: '/activities/:id/manage',
    name: 'activity-manage',
    // The parameter here is id, not idOrSlug, so links by route name must pass id.
    component: () => import('./manage/ManagePage.vue'),
    props: true,
    meta: {
      access: 'account',
      texts: ['pages.activities', 'social', 'toast'],
      dormantFeature: 'activities',
      title: 'labels.pageTitle.manageActivity',
    },
  },
]
