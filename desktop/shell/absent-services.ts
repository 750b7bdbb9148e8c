import type { Handlers } from '../../shared/bridge/define.ts'
import type { ApplyStatus, overlays } from '../../shared/bridge/overlays.ts'

const signedOut = () => ({ ok: false, reason: 'not-signed-in' }) as const
const nothingStaged = (): ApplyStatus => ({
  staged: 0,
  expected: null,
  lost: 0,
  packId: null,
  startedAt: null,
  renderSec: null,
})

/** How families answer whose service this program does not have yet. A family leaves this file with its service. */
export const absentServices = (): { overlays: Handlers<typeof overlays> } => ({
  overlays: {
    collect: signedOut,
    staged: () => 0,
    composite: signedOut,
    applyStylePack: signedOut,
    planStylePack: signedOut,
    applyStatus: nothingStaged,
    settleApply: nothingStaged,
    discard: () => false,
    announce: () => false,
    assistantQuote: () => false,
    assistantAdopt: () => [],
    assistantCatchUp: () => [],
  },
})
