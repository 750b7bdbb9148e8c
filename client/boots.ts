/*
 * Maps the name of each start-up step to a function that imports its module, so a step's code
 * loads only when that function is called.
 */
import type { Boots } from './core/start.ts'

/** Every step of the start-up, in its order. A step stands in the room that it starts. */
export const boots: Boots = {
  // String keys like these keep their insertion order, so moving a line changes the order in which
  // a walk over the record meets the steps.
  i18n: () => import('./core/boots/i18n.ts'),
  'api-client': () => import('./core/boots/api-client.ts'),
  'ui-kit': () => import('./widgets/ui-kit.ts'),
  analytics: () => import('./core/boots/analytics.ts'),
  'reddit-pixel': () => import('./core/boots/reddit-pixel.ts'),
  'google-ads': () => import('./core/boots/google-ads.ts'),
  leadsy: () => import('./core/boots/leadsy.ts'),
  phone: () => import('./core/boots/phone.ts'),
  desktop: () => import('./core/boots/desktop.ts'),
  'dev-login': () => import('./core/boots/dev-login.ts'),
  'feature-flags': () => import('./core/boots/feature-flags.ts'),
  'firebase-push': () => import('./domain/notifications/firebase-push.ts'),
  'signup-attribution': () => import('./core/boots/signup-attribution.ts'),
  'document-head': () => import('./core/boots/document-head.ts'),
}
