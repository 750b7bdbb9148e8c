/*
 * Puts together the speech tool, its models, the fonts and the painter, and answers the page's
 * requests about captions. A request names a clip by its id, which is looked up in the library
 * first; an unknown clip gives a refusal, null, false or an empty list. `transcriptions` writes
 * down what is said, `draw` paints it, `writeLayer` makes a layer of that and `burns` puts the
 * layer into the video. Settings are read through functions, so a change counts without building
 * the part again. New automatic clips come in through transcribeCapture.
 */
import { join } from 'node:path'
import { captions } from '../../shared/bridge/captions.ts'
import type { Handlers } from '../../shared/bridge/define.ts'
import { CAPTION_PRESETS } from '../../shared/captions/caption-style.ts'
import { captionPresets } from '../../shared/captions/resolved-style.ts'
import { createNews } from '../../shared/news.ts'
import { createCaptionBurns } from '../captions/caption-burns.ts'
import { createCaptionFonts } from '../captions/caption-fonts.ts'
import { createCaptionLayers } from '../captions/caption-layers.ts'
import { createCaptionPainter } from '../captions/caption-painter.ts'
import { createClipCaptions } from '../captions/clip-captions.ts'
import { createTranscriptions } from '../captions/transcriptions.ts'
import { createUserFonts } from '../captions/user-fonts.ts'
import { mediaUrl } from '../files/media-url.ts'
import type { CapturedClip } from '../library/captures/capture-intake.ts'
import { isOwn } from '../library/library-core.ts'
import { createWaveforms } from '../media/captions/waveform.ts'
import { createSpeechModels, PUBLISHED_MODELS, type SpeechModel } from '../media/speech/speech-models.ts'
import { createSpeechTool } from '../media/speech/speech-tool.ts'
import type { CAPTION_LANGUAGES } from '../shell/settings/settings-record.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

/**
 * Keyed by the page's full locale; setLanguage takes 'en' for whatever is not listed. So 'de-DE'
 * gives 'de', while 'en-US' and a bare 'de' both give 'en'. The key type is unknown because the
 * value is looked up unchecked.
 */
const LANGUAGE_OF = new Map<unknown, (typeof CAPTION_LANGUAGES)[number]>([
  ['de-DE', 'de'],
  ['es-ES', 'es'],
  ['fr-FR', 'fr'],
  ['ja-JP', 'ja'],
  ['pt-BR', 'pt'],
  ['zh-CN', 'zh'],
])

export type CaptionsPart = ReturnType<typeof createCaptionsPart>

/** What is said in clips: written down, styled and drawn into the picture. */
export function createCaptionsPart(
  { runtime, configuration, project, settings }: Host,
  { library, ffmpegPath, service }: LibraryPart,
  isPlaying: () => boolean,
) {
  const { userData, temp } = runtime.app.folders
  const { speechModels } = configuration
  const languageChosen = createNews()
  // Read on each call, so that a newly chosen preset holds for the next caption.
  const usualStyle = () => ({ preset: settings.get('captionStylePreset') })

  const fonts = createCaptionFonts({
    folder: join(userData, 'caption-fonts'),
    userFonts: createUserFonts({ userData, api: service }),
  })
  const { extractWaveform } = createWaveforms({ workFolder: join(temp, 'kestova-waveforms') })
  const draw = createCaptionPainter({
    openPage: runtime.openUnseenPage,
    fonts,
    language: () => settings.get('captionsLanguage'),
  })
  const writeLayer = createCaptionLayers({ userData, fonts, draw })
  const burns = createCaptionBurns({ clips: library, ffmpegPath, usualStyle, writeLayer })

  const tool = createSpeechTool({ resourceFolder: join(project, 'whisper') })
  const models = createSpeechModels({ folder: join(userData, 'whisper-models'), baseUrl: speechModels.address })
  /** The model for the player's language, or the one that a setting names in its place. */
  function speechModel(): SpeechModel | undefined {
    // Undefined if the setting names a model that is not published; the result is then undefined,
    // whatever the configuration holds.
    const published = PUBLISHED_MODELS.find(({ id }) => id === settings.captionSpeechModel())
    // A configured entry takes the place of the published one, but may leave out the size: with
    // only a sha256 configured, the bytes still come from the published model. An entry without a
    // sha256 gives no model, as the published checksum is not mixed in.
    const { sha256, bytes = published?.bytes } = speechModels.files[published?.id ?? ''] ?? published ?? {}
    return published && sha256 && bytes ? { ...published, sha256, bytes } : undefined
  }
  const transcriptions = createTranscriptions({
    clips: library,
    userData,
    ffmpegPath,
    tool,
    models,
    model: speechModel,
    language: () => settings.get('captionsLanguage'),
    isPlaying,
    onProgress: (progress) => runtime.bridge.send(captions.onTranscribeProgress, progress),
  })

  const handlers: Handlers<typeof captions> = {
    ...createClipCaptions({ clips: library, usualStyle, isTranscribing: transcriptions.isRunning }),
    ...fonts.handlers,
    async getStatus(clipId) {
      const clip = library.findClip(clipId)
      // An unknown clip or a missing manifest ends in an empty object, so the counts below become
      // 0 and hasIsolatedMic false.
      const { tracks, captions: cues = [] } = (clip && library.readManifest(clip.filePath)) ?? {}
      // Asked once and kept, so that all fields below speak of the same model even if the setting
      // changes during the wait.
      const model = speechModel()
      const modelInstalled = model !== undefined && (await models.isInstalled(model))
      // Available does not mean installed: with a known model and the tool at hand, this is true
      // before the model is downloaded. The page then also gets modelSizeBytes.
      return {
        available: model !== undefined && tool.hasWhisperTool(),
        enabled: settings.get('captionsEnabled'),
        autoTranscribe: settings.get('captionsAutoTranscribe'),
        modelInstalled,
        ...(model && !modelInstalled && { modelSizeBytes: model.bytes }),
        transcribing: transcriptions.isRunning(clip?.filePath),
        burning: burns.running(clipId) !== undefined,
        hasIsolatedMic: tracks?.micSidecarWav !== undefined || tracks?.micStreamIndex !== undefined,
        cueCount: cues.length,
        editedCueCount: cues.filter(({ edited }) => edited).length,
      }
    },
    getPresets: () => CAPTION_PRESETS.map((id) => ({ id, style: captionPresets[id] })),
    async getWaveform(clipId) {
      const clip = library.findClip(clipId)
      const ffmpeg = ffmpegPath()
      // Copied into a plain array for the page. An unknown length counts as 0, and a missing clip
      // or ffmpeg gives an empty list instead of an error.
      return clip && ffmpeg ? [...(await extractWaveform(ffmpeg, clip.filePath, clip.durationSec ?? 0))] : []
    },
    async setLanguage(locale) {
      // The setting is written before listeners are told, so they already read the new language.
      await settings.write({ captionsLanguage: LANGUAGE_OF.get(locale) ?? 'en' })
      languageChosen.tell()
      return settings.get('captionsLanguage')
    },
    async setEnabled(on) {
      // Only a real true switches captions on; any other value from the page, such as the text
      // 'true', switches them off.
      await settings.write({ captionsEnabled: on === true })
      return settings.get('captionsEnabled')
    },
    async transcribe(job) {
      if (!settings.get('captionsEnabled')) return { ok: false, reason: 'disabled' }
      const clip = library.findClip(job?.clipId)
      if (!clip) return { ok: false, reason: 'no-clip' }
      // Anything but 'everything' means the microphone alone, so a missing or unknown value never
      // widens what is listened to.
      return transcriptions.transcribe(clip, job.audio === 'everything' ? 'everything' : 'isolated-mic')
    },
    cancelTranscribe(clipId) {
      const clip = library.findClip(clipId)
      // Runs are known by the clip's file and not by its id, hence the lookup. False also when the
      // clip is unknown.
      return clip ? transcriptions.cancel(clip.filePath) : false
    },
    async burn(job) {
      const clip = library.findClip(job?.clipId)
      // A clip that is not the player's own is refused just like an unknown one. An earlier result
      // is replaced only on an explicit true.
      return clip && isOwn(clip) ? burns.burn(clip, job.replace === true) : { ok: false, reason: 'no-clip' }
    },
    // Waits for the burn that is running for this clip; null at once if there is none.
    awaitBurn: async (clipId) => (await burns.running(clipId)) ?? null,
    getPreviewUrl(clipId) {
      const clip = library.findClip(clipId)
      // The preview shows the video kept from before captions were drawn in, so there is no
      // address for a clip without such an original.
      const original = clip && library.captionOriginalFor(clip)
      return original ? mediaUrl(original) : null
    },
  }

  return {
    writeLayer,
    transcriptions,
    /** The page has told its player's language, which is that of the system's texts as well. */
    onLanguageChosen: languageChosen.listen,
    handlers: { captions: handlers },
    /** Writes down what the player said in an automatic clip, when that is wanted. */
    async transcribeCapture({ finalPath, manifest }: Pick<CapturedClip, 'finalPath' | 'manifest'>) {
      if (!settings.get('captionsEnabled') || !settings.get('captionsAutoTranscribe')) return
      const clip = library.findClipAt(finalPath)
      const { micSidecarWav, micStreamIndex } = manifest?.tracks ?? {}
      // The index is compared with undefined because 0 is a valid stream number, which a plain
      // truth test would drop. Either kind of microphone track is enough, but a clip with neither
      // is skipped, as are those the player took by hand.
      if (!clip || manifest?.capture.origin !== 'auto' || (!micSidecarWav && micStreamIndex === undefined)) return
      // A failure is only logged: the clip itself is already in the library and stays as it is.
      const heard = await transcriptions.transcribe(clip)
      if (!heard.ok) console.warn('[captions] the auto-transcribe run failed', { reason: heard.reason })
    },
    stops: { transcriptions: transcriptions.stop },
  }
}
