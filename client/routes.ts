/*
 * Joins the route lists of the features, the settings and the redirects into the one table from
 * which start-up creates the client. Each feature keeps its own list, and nothing but the
 * spreading below brings it in, so a new feature needs both an import and an entry in the array.
 * The table is built once, when the module is loaded, and is shared by whoever imports it.
 */
import { redirects } from './core/navigation/redirects.ts'
import type { AppRoute } from './core/navigation/route-meta.ts'
import { settingsRoutes } from './core/navigation/settings-routes.ts'
import { activityRoutes } from './features/activities/routes.ts'
import { assistantRoutes } from './features/assistants/routes.ts'
import { blogRoutes } from './features/blog/routes.ts'
import { captionStudioRoutes } from './features/caption-studio/routes.ts'
import { capturesRoutes } from './features/captures/routes.ts'
import { careerRoutes } from './features/careers/routes.ts'
import { communityRoutes } from './features/community/routes.ts'
import { createProfileRoutes } from './features/create-profile/routes.ts'
import { creatorRoutes } from './features/creators/routes.ts'
import { exploreRoutes } from './features/explore/routes.ts'
import { feedRoutes } from './features/feed/routes.ts'
import { galleryRoutes } from './features/gallery/routes.ts'
import { gameRoutes } from './features/game/routes.ts'
import { hashtagRoutes } from './features/hashtag/routes.ts'
import { homeRoutes } from './features/home/routes.ts'
import { managementRoutes } from './features/management/routes.ts'
import { notFoundRoutes } from './features/not-found/routes.ts'
import { notificationsRoutes } from './features/notifications/routes.ts'
import { pathlumeRoutes } from './features/pathlume/routes.ts'
import { playlistsRoutes } from './features/playlists/routes.ts'
import { postRoutes } from './features/post/routes.ts'
import { profileRoutes } from './features/profile/routes.ts'
import { reviewsRoutes } from './features/reviews/routes.ts'
import { sharedClipRoutes } from './features/shared-clip/routes.ts'
import { signInRoutes } from './features/sign-in/routes.ts'
import { styleEditorRoutes } from './features/style-editor/routes.ts'
import { weeklyUpdateRoutes } from './features/weekly-update/routes.ts'

/**
 * vue-router ranks paths by how specific they are, so the order here decides only between routes
 * of equal rank, where the earlier one wins. Keep that in mind when moving a list whose paths
 * could match the same address as another's. The array is readonly, so code that wants a mutable
 * one has to copy it, as the route test does.
 */
export const routes: readonly AppRoute[] = [
  ...captionStudioRoutes,
  ...capturesRoutes,
  ...communityRoutes,
  ...feedRoutes,
  ...galleryRoutes,
  ...gameRoutes,
  ...hashtagRoutes,
  ...homeRoutes,
  ...notificationsRoutes,
  ...pathlumeRoutes,
  ...playlistsRoutes,
  ...profileRoutes,
  ...reviewsRoutes,
  ...sharedClipRoutes,
  ...signInRoutes,
  ...styleEditorRoutes,
  ...weeklyUpdateRoutes,

  ...postRoutes,
  ...activityRoutes,
  ...createProfileRoutes,
  ...exploreRoutes,
  ...blogRoutes,
  ...assistantRoutes,
  ...creatorRoutes,
  ...managementRoutes,
  ...careerRoutes,

  ...settingsRoutes,
  ...redirects,
  ...notFoundRoutes,
]
