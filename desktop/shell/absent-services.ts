import type { Handlers } from '../../shared/bridge/define.ts'
import type { overlays, Refusal, stylePacks } from '../../shared/bridge/later.ts'
import type { AccountPresence } from './sign-in/account-presence.ts'

const nothing = () => undefined
const none = () => null
const emptyList = () => []
const refuse = (reason: string) => (): Refusal => ({ ok: false, reason })
const unavailable = refuse('unavailable')

/** Style packs and their renders first ask for an account, then for their service. */
function styleAnswers(account: AccountPresence) {
  const refuseStyle = (): Refusal => (account.hasAccount() ? unavailable() : { ok: false, reason: 'not-signed-in' })
  const overlayAnswers: Handlers<typeof overlays> = {
    collect: refuseStyle,
    staged: none,
    composite: refuseStyle,
    applyStylePack: refuseStyle,
    planStylePack: refuseStyle,
    applyStatus: none,
    settleApply: nothing,
    discard: nothing,
    announce: nothing,
    assistantQuote: refuseStyle,
    assistantAdopt: emptyList,
    assistantCatchUp: emptyList,
  }
  const packAnswers: Handlers<typeof stylePacks> = {
    list: () => ({ ...refuseStyle(), packs: [] }),
    get: refuseStyle,
    save: refuseStyle,
    remove: refuseStyle,
    syncCommunity: refuseStyle,
    duplicate: refuseStyle,
    import: refuseStyle,
    export: refuseStyle,
    createFromTemplate: refuseStyle,
    createPackFromSource: refuseStyle,
    renamePack: refuseStyle,
    importPackFile: refuseStyle,
    exportPackFile: refuseStyle,
  }
  return { overlays: overlayAnswers, stylePacks: packAnswers }
}

/** How families answer whose service this program does not have yet. A family leaves this file with its service. */
export const absentServices = (host: { account: AccountPresence }) => ({
  ...styleAnswers(host.account),
})
