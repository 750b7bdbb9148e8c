import type { RouteParamsGeneric } from 'vue-router'
import type { FeatureFlag } from '../service/feature-flags.ts'

/** Pages whose first visit counts towards an achievement. */
export type TourPage = 'FEED' | 'CONTENT' | 'COMMUNITY'

declare module 'vue-router' {
  interface RouteMeta {
    title?: string
    description?: string
    robots?: string
    /** Names the page in "Back to …", under `labels.backTo` and `labels.pageName`. */
    backLabel?: string | ((params: RouteParamsGeneric) => string)
    tourPage?: TourPage
    /** The page exists only while this flag is on. */
    dormantFeature?: FeatureFlag
    blockedForMinors?: boolean
    /** The desktop and the phone open the page in the system's browser. */
    webOnly?: boolean
    opensSettings?: boolean
    /** Whether going back returns to where the page was scrolled. */
    restoresScroll?: () => boolean
  }
}
