import { join } from 'node:path'
import type { captions } from '../../shared/bridge/captions.ts'
import type { Handlers } from '../../shared/bridge/define.ts'
import { CAPTION_PRESETS } from '../../shared/captions/caption-style.ts'
import { captionPresets } from '../../shared/captions/resolved-style.ts'
import { createCaptionFonts } from '../captions/caption-fonts.ts'
import { createClipCaptions } from '../captions/clip-captions.ts'
import { createUserFonts } from '../captions/user-fonts.ts'
import { createWaveforms } from '../media/captions/waveform.ts'
import { mediaUrl } from '../files/media-url.ts'
import type { CAPTION_LANGUAGES } from '../shell/settings/settings-record.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

const LANGUAGE_OF = new Map<unknown, (typeof CAPTION_LANGUAGES)[number]>([
  ['de-DE', 'de'],
  ['es-ES', 'es'],
  ['fr-FR', 'fr'],
  ['ja-JP', 'ja'],
  ['pt-BR', 'pt'],
  ['zh-CN', 'zh'],
])

/** What is said in clips, written down, styled and drawn into the picture. */
export function createCaptionsPart({ runtime, settings }: Host, { library, ffmpegPath, service }: LibraryPart) {
  const { userData, temp } = runtime.app.folders
  const userFonts = createUserFonts({ userData, api: service })
  const fonts = createCaptionFonts({ folder: join(userData, 'caption-fonts'), userFonts })
  const { extractWaveform } = createWaveforms({ workFolder: join(temp, 'kestova-waveforms') })
  const clipCaptions = createClipCaptions({
    clips: library,
    usualStyle: () => ({ preset: settings.get('captionStylePreset') }),
    isTranscribing: () => false,
  })

  const handlers: Handlers<typeof captions> = {
    ...clipCaptions,
    ...fonts.handlers,
    getStatus(clipId) {
      const clip = library.findClip(clipId)
      const manifest = clip && library.readManifest(clip.filePath)
      const { tracks, captions: cues = [] } = manifest ?? {}
      return {
        available: false,
        enabled: settings.get('captionsEnabled'),
        autoTranscribe: settings.get('captionsAutoTranscribe'),
        modelInstalled: false,
        transcribing: false,
        hasIsolatedMic: tracks?.micSidecarWav !== undefined || tracks?.micStreamIndex !== undefined,
        cueCount: cues.length,
        editedCueCount: cues.filter(({ edited }) => edited).length,
      }
    },
    getPresets: () => CAPTION_PRESETS.map((id) => ({ id, style: captionPresets[id] })),
    async getWaveform(clipId) {
      const clip = library.findClip(clipId)
      return clip && ffmpegPath ? [...(await extractWaveform(ffmpegPath, clip.filePath, clip.durationSec ?? 0))] : []
    },
    async setLanguage(locale) {
      await settings.write({ captionsLanguage: LANGUAGE_OF.get(locale) ?? 'en' })
      return settings.get('captionsLanguage')
    },
    async setEnabled(on) {
      await settings.write({ captionsEnabled: on === true })
      return settings.get('captionsEnabled')
    },
    transcribe: () => ({ ok: false, reason: 'whisper-missing' }),
    cancelTranscribe: () => false,
    burn: () => ({ ok: false, reason: 'ffmpeg-missing' }),
    getPreviewUrl(clipId) {
      const clip = library.findClip(clipId)
      const original = clip && library.captionOriginalFor(clip)
      return original ? mediaUrl(original) : null
    },
  }
  return { handlers: { captions: handlers } }
}
