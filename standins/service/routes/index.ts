import type { Route } from '../http/router.ts'
import type { Service } from '../service.ts'
import { signInRoutes } from '../sign-in/provider.ts'
import { achievementRoutes } from './achievements.ts'
import { cloudClipRoutes } from './cloud-clips.ts'
import { configRoutes } from './config.ts'
import { creatorRoutes } from './creators.ts'
import { descriptionRoutes } from './descriptions.ts'
import { followRoutes } from './follows.ts'
import { fontRoutes } from './fonts.ts'
import { gameRoutes } from './games.ts'
import { notificationRoutes } from './notifications.ts'
import { postRoutes } from './posts.ts'
import { releaseRoutes } from './releases.ts'
import { reportRoutes } from './reports.ts'
import { siteRoutes } from './site.ts'
import { userRoutes } from './users.ts'

/** The first route that fits a path answers it, so fixed paths stand before those with parts of any name. */
export const allRoutes = (service: Service): Route[] => [
  ...signInRoutes(service),
  ...service.files.routes,
  ...userRoutes(service),
  ...followRoutes(service),
  ...notificationRoutes(service),
  ...achievementRoutes(service),
  ...configRoutes(service),
  ...gameRoutes(service),
  ...postRoutes(service),
  ...cloudClipRoutes(service),
  ...fontRoutes(service),
  ...creatorRoutes(service),
  ...descriptionRoutes(service),
  ...reportRoutes(service),
  ...releaseRoutes(service),
  ...siteRoutes(service),
]
