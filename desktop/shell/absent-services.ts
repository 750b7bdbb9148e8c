import type { captions } from '../../shared/bridge/captions.ts'
import type { Handlers } from '../../shared/bridge/define.ts'
import type { exportFamily } from '../../shared/bridge/exports.ts'
import type { overlays, Refusal, stylePacks } from '../../shared/bridge/later.ts'
import type { facecamAPI, wakeWordAPI } from '../../shared/bridge/small-windows.ts'
import type { CAPTION_LANGUAGES } from './settings/settings-record.ts'
import type { Camera, VoiceClip } from './settings/settings-services.ts'
import type { SettingsStore } from './settings/settings-store.ts'
import type { AccountPresence } from './sign-in/account-presence.ts'

const nothing = () => undefined
const no = () => false
const none = () => null
const emptyList = () => []
const refuse = (reason: string) => (): Refusal => ({ ok: false, reason })
const unavailable = refuse('unavailable')

const CAPTION_LANGUAGE_OF = new Map<unknown, (typeof CAPTION_LANGUAGES)[number]>([
  ['de-DE', 'de'],
  ['es-ES', 'es'],
  ['fr-FR', 'fr'],
  ['ja-JP', 'ja'],
  ['pt-BR', 'pt'],
  ['zh-CN', 'zh'],
])

const captionAnswers = (settings: SettingsStore): Handlers<typeof captions> => ({
  getStatus: () => ({
    available: false,
    enabled: settings.get('captionsEnabled'),
    autoTranscribe: settings.get('captionsAutoTranscribe'),
    modelInstalled: false,
    transcribing: false,
    hasIsolatedMic: false,
    cueCount: 0,
    editedCueCount: 0,
  }),
  getPresets: emptyList,
  getWaveform: emptyList,
  getFontFaces: emptyList,
  listFonts: emptyList,
  addFont: () => ({ ok: false, reason: 'failed' }),
  removeFont: no,
  // These two keep settings, which works without the service.
  async setLanguage(locale) {
    await settings.write({ captionsLanguage: CAPTION_LANGUAGE_OF.get(locale) ?? 'en' })
    return settings.get('captionsLanguage')
  },
  async setEnabled(on) {
    await settings.write({ captionsEnabled: on === true })
    return settings.get('captionsEnabled')
  },
  getCaptions: none,
  updateCaptions: () => ({ ok: false, reason: 'no-clip' }),
  updateStyle: () => ({ ok: false, reason: 'no-clip' }),
  transcribe: () => ({ ok: false, reason: 'no-clip' }),
  prepareCaptions: no,
  cancelTranscribe: no,
  burn: () => ({ ok: false, reason: 'no-clip' }),
  getPreviewUrl: none,
})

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

const noExport = () => ({ ok: false, reason: 'no-clip' }) as const
const exportAnswers: Handlers<typeof exportFamily> = { session: noExport, handoff: noExport, clips: noExport }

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
export const absentServices = (host: { settings: SettingsStore; account: AccountPresence }) => ({
  captions: captionAnswers(host.settings),
  export: exportAnswers,
  ...styleAnswers(host.account),
  ...smallWindowAnswers,
})
