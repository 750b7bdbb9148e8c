/*
 * Declares the pages for creating and for showing a playlist, each imported when its route is
 * visited. Vue Router ranks the fixed path above the one with a parameter, so 'create' isn't taken
 * for a playlist id.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const playlistsRoutes: readonly AppRoute[] = [
  {
    path: '/playlists/create',
    name: 'create-playlist',
    component: () => import('./editor/PlaylistCreatePage.vue'),
    meta: {
      access: 'account',
      guestFeature: 'save_playlist',
      texts: ['pages.playlists', 'pages.games', 'social', 'toast'],
      title: 'labels.createPlaylist',
    },
  },
  {
    path: '/playlists/:playlistId',
    name: 'playlist-details',
    component: () => import('./page/PlaylistPage.vue'),
    props: true,
    meta: {
      access: 'anyone',
      texts: ['pages.playlist', 'pages.explore', 'pages.games', 'social', 'toast'],
      backLabel: 'playlist',
      title: 'labels.pageName.playlist',
    },
  },
]
