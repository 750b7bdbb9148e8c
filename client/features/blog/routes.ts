/*
 * Describes the pages for writing, editing, bookmarking and reading articles as plain route data.
 * Each page is a dynamic import, so its code is fetched only when it is needed. Writing, editing
 * and bookmarks ask for an account, while an article is open to anyone.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { bookmarksReturn } from './bookmarks/bookmarks-return.ts'

export const blogRoutes: readonly AppRoute[] = [
  {
    path: '/blog/create',
    name: 'create-blog-post',
    component: () => import('./editor/BlogPostCreatePage.vue'),
    meta: { access: 'account', texts: ['pages.blog', 'toast'], title: 'labels.pageTitle.writeArticle' },
  },
  {
    path: '/blog/edit/:postId',
    name: 'edit-blog-post',
    component: () => import('./editor/BlogPostEditPage.vue'),
    props: true,
    meta: { access: 'account', texts: ['pages.blog', 'toast'], title: 'labels.pageTitle.editArticle' },
  },
  {
    path: '/resources/bookmarks',
    name: 'resources-bookmarks',
    component: () => import('./bookmarks/BookmarkedPostsPage.vue'),
    meta: {
      access: 'account',
      texts: ['pages.resources', 'pages.community', 'social'],
      backLabel: 'bookmarks',
      title: 'labels.pageName.bookmarks',
      restoredScroll: bookmarksReturn.restoredScroll,
    },
  },
  {
    path: '/resources/:slug',
    name: 'resources-article',
    // The path `/resources/bookmarks` fits this pattern too, with `bookmarks` as its slug, so an
    // article with that slug would share its address with the bookmarks page.
    component: () => import('./article/ResourcesArticlePage.vue'),
    props: true,
    meta: {
      access: 'anyone',
      texts: ['pages.resources', 'toast'],
      backLabel: 'article',
      title: 'labels.pageName.article',
    },
  },
]
