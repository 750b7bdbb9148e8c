/*
 * Declares the career routes: the public list and detail pages, and the management pages that
 * create and edit a job. Each page is imported only when its route is visited. The meta of a route
 * names its access, its texts and its title.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const careerRoutes: readonly AppRoute[] = [
  {
    path: '/careers',
    name: 'careers',
    component: () => import('./CareersPage.vue'),
    meta: {
      access: 'visitors',
      texts: ['pages.careers'],
      backLabel: 'careers',
      title: 'labels.pageName.careers',
      description:
        'Join the team building Kestova — open roles in engineering, design, and community for a gaming platform built by gamers.',
    },
  },
  {
    path: '/careers/:id',
    name: 'careers-detail',
    component: () => import('./CareerDetailPage.vue'),
    props: true,
    meta: { access: 'visitors', texts: ['pages.careers', 'toast'], title: 'labels.pageName.careers' },
  },
  {
    path: '/management/jobs/create',
    name: 'create-job-posting',
    // The same page as for editing. This path has no id parameter, so the page receives none.
    component: () => import('./editor/JobPostingPage.vue'),
    meta: { access: 'account', texts: ['pages.careers', 'toast'], title: 'labels.pageTitle.newJob' },
  },
  {
    path: '/management/jobs/edit/:id',
    name: 'edit-job-posting',
    component: () => import('./editor/JobPostingPage.vue'),
    props: true,
    meta: { access: 'account', texts: ['pages.careers', 'toast'], title: 'labels.pageTitle.editJob' },
  },
]
