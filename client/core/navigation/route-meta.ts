import type { TourPage } from '../../../shared/service/achievements.ts'
import { onScopeDispose, ref, watchEffect } from 'vue'
import type {
  RouteLocationNormalized,
  RouteMeta,
  RouteParamsGeneric,
  RouteRecordRedirect,
  RouteRecordSingleView,
} from 'vue-router'
import type labels from '../../i18n/en-US/first/labels.json'
import type { TextSection } from '../../i18n/index.ts'
import type { FeatureFlag } from '../service/feature-flags.ts'
import type { GuestFeature } from '../session/sign-in-routes.ts'

/** Who may open a page without an account: visitors in a browser, guests on the desktop, both, or neither. */
type Access = 'visitors' | 'guests' | 'anyone' | 'account'

type PageLabel = keyof typeof labels.backTo & keyof typeof labels.pageName

type KeyIn<Texts> = {
  [Name in keyof Texts & string]: Texts[Name] extends string ? Name : `${Name}.${KeyIn<Texts[Name]>}`
}[keyof Texts & string]

declare module 'vue-router' {
  interface RouteMeta {
    access: Access
    /** What a guest is told that the account is for, where the page asks for one. */
    guestFeature?: GuestFeature
    /**
     * `bare` pages fill the window: landing pages and editors. `entrance` pages belong to signing in, and have the
     * client's frame around them like all others. The settings open over neither.
     */
    frame?: 'bare' | 'entrance'
    /** A bare page whose own bar moves the window and leaves room for the window's buttons. */
    movesWindow?: boolean
    /** Sections of texts that load with the page. */
    texts?: readonly TextSection[]
    /** The text that names the window, in the player's language. */
    title?: `labels.${KeyIn<typeof labels>}` | ''
    description?: string
    robots?: string
    /** Names the page in "Back to …", under `labels.backTo` and `labels.pageName`. */
    backLabel?: PageLabel | ((params: RouteParamsGeneric) => PageLabel)
    tourPage?: TourPage
    /** The page exists only while this flag is on. */
    dormantFeature?: FeatureFlag
    blockedForMinors?: boolean
    /** The desktop and the phone open the page in the system's browser. */
    webOnly?: boolean
    opensSettings?: boolean
    /** Where the page is scrolled to for a player who comes back; else to its top. */
    restoredScroll?: () => { left: number; top: number } | undefined
  }
}

/** Every page names its title; '' titles the window "Kestova" alone. Redirects need no `meta`. */
export type AppRoute =
  | (RouteRecordSingleView & { meta: RouteMeta & { title: RouteMeta['title'] & string } })
  | RouteRecordRedirect

/** The settings lie over pages that have the frame. */
export const canShowSettings = ({ matched, meta }: Pick<RouteLocationNormalized, 'matched' | 'meta'>) =>
  matched.length > 0 && !meta.frame

const isBareForNow = ref(false)

/** A page that fills the window only at times asks for that here. */
export function useBareFrame(isBare: () => boolean) {
  watchEffect(() => (isBareForNow.value = isBare()), { flush: 'sync' })
  onScopeDispose(() => (isBareForNow.value = false))
}

/** Before the first page is known there is nothing to frame either. */
export const isBarePage = ({ matched, meta }: Pick<RouteLocationNormalized, 'matched' | 'meta'>) =>
  matched.length === 0 || meta.frame === 'bare' || isBareForNow.value
