import type { Handlers } from '../../shared/bridge/define.ts'
import type { overlays, Refusal, stylePacks } from '../../shared/bridge/later.ts'
import type { facecamAPI, wakeWordAPI } from '../../shared/bridge/small-windows.ts'
import type { Camera, VoiceClip } from './settings/settings-services.ts'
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

/** The small windows open with their services, so these answer a page that is there too early or too late. */
const smallWindowAnswers: {
  facecamAPI: Handlers<typeof facecamAPI>
  wakeWordAPI: Handlers<typeof wakeWordAPI>
} = {
  facecamAPI: { segment: nothing, failed: nothing, ready: nothing },
  wakeWordAPI: { audio: nothing, failed: nothing, ready: nothing },
}

/** Stands for the camera until its service is there. */
export const absentCamera: Camera = {
  refresh: nothing,
  capturingCamera: () => '',
  access: () => ({ state: 'unknown', canPrompt: false }),
  ensureAccess: async () => 'unknown',
  openPrivacySettings: async () => false,
  chooseBorder: async () => ({ ok: false, problem: 'unreadable' }),
  borderPreview: async () => null,
}

export const absentVoiceClip: VoiceClip = { refresh: nothing, status: () => 'off' }

/** How families answer whose service this program does not have yet. A family leaves this file with its service. */
export const absentServices = (host: { account: AccountPresence }) => ({
  ...styleAnswers(host.account),
  ...smallWindowAnswers,
})
