import { rm } from 'node:fs/promises'
import { basename, extname, join, parse } from 'node:path'
import type { CaptionsSkipped, CompositeProblem, StyleComposite } from '../../../shared/bridge/overlays.ts'
import { patched } from '../../../shared/defined.ts'
import type { ClipManifest, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { refused } from '../../../shared/refused.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { createQueue } from '../../../shared/turns.ts'
import { fingerprint, isSamePrint } from '../../files/file-print.ts'
import { isDiskFull } from '../../files/free-bytes.ts'
import { createJobFolders } from '../../files/job-folders.ts'
import { copyBytes } from '../../files/move-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import type { CameraFreeTake } from '../../media/camera/camera-free-take.ts'
import type { ApplyRecord, ApplyRecords, StagedOverlay } from './apply-records.ts'
import { renderStyledClip, type StyledSource, type StyleRenderer } from './composite.ts'
import { clipLength } from './plan-style.ts'
import { changesClip } from './local-work.ts'
import type { HeardCaptions, StyledCaptions } from './styled-captions.ts'

/** Makes the styled clips, once everything that they need is there. */
export interface StyleComposites {
  /** If one is already running for the clip, returns the result of that. */
  composite(clip: LibraryClip): Promise<StyleComposite>
}

/** The part of the clip library that is read for styled clips, and that takes them in. */
export interface StylableClips {
  readManifest(clipPath: string): ClipManifest | undefined
  /** The signal ends the work when the clip is deleted. */
  readClip<T>(clipId: string, work: (signal: AbortSignal) => Promise<T>): Promise<T>
  /** Lists a clip as being made while the work runs. */
  whileStyling<T>(about: { filePath: string; sourceClipId: string }, work: () => Promise<T>): Promise<T>
  cameraFreeTake(clipPath: string): CameraFreeTake | undefined
  captionOriginalFor(clip: LibraryClip): string | undefined
  originalMicGainDelta(clip: LibraryClip): number | undefined
  /** The captions that were drawn into the clip's picture. The clip's own manifest no longer has them. */
  drawnCaptions(clipPath: string): readonly ManifestCaption[]
  styledPathFor(clip: LibraryClip): string
  addStyledClip(
    clip: LibraryClip,
    render: {
      file: string
      manifest: ClipManifest
      showsCamera: boolean
      uncaptioned?: string | undefined
      keepsUncaptioned?: boolean | undefined
    },
  ): Promise<{ path: string; clip?: LibraryClip } | undefined>
}

export interface StyleCompositesOptions {
  clips: StylableClips
  records: ApplyRecords
  captions: Pick<StyledCaptions, 'take'>
  renderer: Omit<StyleRenderer, 'ffmpegPath'>
  ffmpegPath(): string | undefined
  /** For the films of a running composite: a new template may come for the clip meanwhile. */
  workFolder: string
  isQuitting(): boolean
  /** `account` names the player who wished for it. */
  onStyled(account?: string): void
}

const SKIPPED: Readonly<Record<CaptionsSkipped, CompositeProblem>> = {
  'no-speech': 'no-speech',
  'no-mic': 'no-mic',
  failed: 'captions-failed',
}

/** Whether the times of the template still hold for the clip. */
const isPlanned = ({ filePath }: LibraryClip, { clipFile }: ApplyRecord) =>
  clipFile === undefined || isSamePrint(clipFile, fingerprint(filePath))

interface Prepared {
  ffmpeg: string
  overlays: readonly StagedOverlay[]
  heard: HeardCaptions
}

/** Copies the films to a folder of their own, because a new template for the clip would delete them. */
async function borrow(overlays: readonly StagedOverlay[], folder: string): Promise<StagedOverlay[]> {
  return Promise.all(
    overlays.map(async (overlay) => {
      const file = join(folder, basename(overlay.file))
      await copyBytes(overlay.file, file)
      return { ...overlay, file }
    }),
  )
}

export function createStyleComposites(options: StyleCompositesOptions): StyleComposites {
  const { clips, records, captions, renderer, ffmpegPath, onStyled } = options
  const makeFolder = createJobFolders(options.workFolder)
  const running = createSharedTasks<StyleComposite>()
  /** Each render uses all processors that it can get. */
  const inTurn = createQueue()

  /** What the template is laid over: the clip, or what is kept of it without its camera or captions. */
  function sourceOf(clip: LibraryClip, record: ApplyRecord, manifest: ClipManifest | undefined) {
    const { filePath } = clip
    const wantsTake = manifest?.facecamBurnedIn && (record.facecam !== undefined || record.facecamHidden)
    const take = wantsTake ? clips.cameraFreeTake(filePath) : undefined
    const original = take || !manifest?.captionsBurnedIn ? undefined : clips.captionOriginalFor(clip)
    const source: StyledSource = take
      ? { ...take, isMuted: take.audioStripped }
      : original
        ? { file: original, isMuted: clip.muted, micGainDelta: clips.originalMicGainDelta(clip) }
        : { file: filePath }
    const showsOldCaptions = manifest?.captionsBurnedIn
      ? source.file === filePath
      : source.file === filePath && clips.drawnCaptions(filePath).length > 0
    return { source, isCameraFree: take !== undefined, showsOldCaptions }
  }

  async function captionsFor(
    clip: LibraryClip,
    { captions: style, captionsMicOnly }: ApplyRecord,
  ): Promise<HeardCaptions> {
    return style ? captions.take(clip, captionsMicOnly === true) : { cues: [] }
  }

  async function render(clip: LibraryClip, record: ApplyRecord, prepared: Prepared, signal: AbortSignal) {
    const { filePath } = clip
    const { ffmpeg, overlays, heard } = prepared
    const manifest = clips.readManifest(filePath)
    const { source, isCameraFree, showsOldCaptions } = sourceOf(clip, record, manifest)
    const cues = 'cues' in heard ? heard.cues : []
    const drawsCamera = record.facecam !== undefined && (isCameraFree || !manifest?.facecamBurnedIn)
    const durationSec = clipLength(clip, manifest)
    const { dir, name } = parse(filePath)
    const workFile = (step: string) => workFileOf(join(dir, name + extname(clips.styledPathFor(clip))), step)
    const [output, uncaptioned] = [workFile('.styled'), workFile('.uncaptioned')]
    try {
      const { hasUncaptioned } = await renderStyledClip(
        { ...renderer, ffmpegPath: ffmpeg },
        { source, record, manifest, durationSec, overlays, cues, drawsCamera, output, uncaptioned },
        { signal },
      )
      if (!isPlanned(clip, record)) return 'clip-changed'
      const added = await clips.addStyledClip(clip, {
        file: output,
        manifest: manifestOf(clip, record, manifest, { cues, durationSec, showsOldCaptions }),
        showsCamera: drawsCamera || (manifest?.facecamBurnedIn === true && !isCameraFree),
        ...(hasUncaptioned && { uncaptioned, keepsUncaptioned: record.keepUncaptioned }),
      })
      return added ?? 'render-failed'
    } finally {
      await Promise.all([output, uncaptioned].map((path) => rm(path, { force: true })))
    }
  }

  async function make(clip: LibraryClip, record: ApplyRecord, signal: AbortSignal): Promise<StyleComposite> {
    const { filePath } = clip
    const ffmpeg = ffmpegPath()
    if (!ffmpeg) return refused('ffmpeg-missing')
    if (!isPlanned(clip, record)) return refused('clip-changed') // before its speech is written down for nothing
    const folder = await makeFolder()
    try {
      const overlays = await borrow(await records.staged(filePath), folder)
      const { showsOldCaptions } = sourceOf(clip, record, clips.readManifest(filePath))
      const heard = showsOldCaptions ? { cues: [] } : await captionsFor(clip, record)
      const captionsSkipped = 'skipped' in heard ? heard.skipped : undefined
      const hasText = 'cues' in heard && heard.cues.some(({ text }) => text.trim() !== '')
      const { captions: _, ...others } = record
      if (overlays.length === 0 && record.sounds.length === 0 && !hasText && !changesClip(others))
        return refused(captionsSkipped ? SKIPPED[captionsSkipped] : 'no-overlays')

      const added = await inTurn(async () =>
        isPlanned(clip, record) ? render(clip, record, { ffmpeg, overlays, heard }, signal) : 'clip-changed',
      )
      if (typeof added === 'string') return refused(added)
      onStyled(record.account)
      const clipId = added.clip?.id
      return { ok: true, output: added.path, ...(clipId && { clipId }), ...(captionsSkipped && { captionsSkipped }) }
    } catch (error) {
      if (signal.aborted) return refused('no-clip')
      console.warn('[overlays] the overlay composite failed', error)
      return refused(isDiskFull(error) ? 'disk-full' : 'render-failed')
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(() => {}) // the next start takes it
    }
  }

  return {
    async composite(clip) {
      const record = records.read(clip.filePath)
      if (!record) return refused('no-overlays')
      return running.share(`${clip.id} ${record.applyId}`, async () => {
        const about = { filePath: clips.styledPathFor(clip), sourceClipId: clip.id }
        const made = await clips.whileStyling(about, () =>
          clips.readClip(clip.id, (signal) => make(clip, record, signal)),
        )
        // The record is deleted also after a failure, which would only repeat itself and block other templates. It is
        // kept when the program is ending, so that the next start goes on.
        if (made.ok || !options.isQuitting()) await records.remove(clip.filePath, record.applyId)
        return made
      })
    },
  }
}

/** The facts of the new clip, with the captions that it got. */
function manifestOf(
  { filePath, capturedAt }: LibraryClip,
  record: ApplyRecord,
  source: ClipManifest | undefined,
  made: { cues: readonly ManifestCaption[]; durationSec: number; showsOldCaptions: boolean },
): ClipManifest {
  const manifest: ClipManifest = source ?? {
    manifestVersion: 2,
    clipBasename: basename(filePath),
    capture: { capturedAt, durationSec: made.durationSec, origin: 'manual', seeded: true },
    tracks: {},
    moments: [],
    captions: [],
  }
  if (made.showsOldCaptions && source?.captionsBurnedIn) return patched(manifest, { captions: [] })
  return made.cues.length > 0
    ? patched(manifest, { captions: [...made.cues], captionStyle: record.captions })
    : manifest
}
