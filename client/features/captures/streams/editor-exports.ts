import { shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type {
  ClipExportTarget,
  ClipsExport,
  ClipsExportRequest,
  HandoffRequest,
  SessionExport,
} from '../../../../shared/bridge/exports.ts'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Progress } from '../../editor/index.ts'

type Refusal<Result> = Result extends { ok: false; reason: infer Reason extends string } ? Reason : never

/** The texts for an editor that was started, and for one that isn't installed. */
const outcomes: Readonly<
  Record<ClipExportTarget, Record<'timeline' | 'clips', readonly [launched: string, notFound: string]>>
> = {
  premiere: { timeline: ['launched', 'notInstalled'], clips: ['clipsLaunched', 'clipsNotInstalled'] },
  resolve: { timeline: ['launched', 'notInstalled'], clips: ['clipsLaunched', 'clipsNotInstalled'] },
  aftereffects: {
    timeline: ['launchedScript', 'notInstalledScript'],
    clips: ['clipsLaunchedScript', 'clipsNotInstalled'],
  },
  capcut: {
    timeline: ['launchedCaptions', 'notInstalledCaptions'],
    clips: ['clipsLaunchedBare', 'clipsNotInstalled'],
  },
}

const clipProblems: Readonly<Partial<Record<Refusal<ClipsExport>, string>>> = {
  'no-moments': 'clipsNoMoments',
  'no-space': 'clipsNoSpace',
  busy: 'busy',
  unreadable: 'unreadable',
}

/** These need no message: the player has cancelled the export, or sees that another one is running. */
const isQuiet = (reason: Refusal<SessionExport> | undefined) => reason === 'cancelled' || reason === 'busy'

/**
 * The progress of the running export. It continues when the player leaves the page, and prevents others until it ends.
 */
const progress = shallowRef<Progress>()

/** Exports clips and stream recordings for video editors. */
export function useEditorExports() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const exporter = getBridge()?.export

  const text = (name: string, values: Record<string, unknown> = {}) => t(`pages.captures.vod.export.${name}`, values)
  const appOf = (target: ClipExportTarget) => text(`apps.${target}`)
  const counted = (name: string, count: number) => t(`pages.captures.exportSession.${name}`, { count }, count)
  const tellSkipped = (count: number) => {
    if (count > 0) toast.showWarning(counted('skipped', count))
  }

  async function followed<Result>(
    clip: LibraryClip,
    run: () => Promise<Result>,
    onTotal?: (total: number) => void,
  ): Promise<Result | undefined> {
    progress.value = { done: 0, total: 0 }
    const stop = exporter?.onProgress(({ clipId, done, total }) => {
      if (clipId !== clip.id) return
      if (done === 0 && progress.value?.total === 0) onTotal?.(total)
      progress.value = { done, total }
    })
    try {
      return await run()
    } catch {
      return undefined
    } finally {
      stop?.()
      progress.value = undefined
    }
  }

  return {
    progress,

    /** Cuts a clip at its moments, into a folder that the player chooses. */
    async exportSession(clip: LibraryClip) {
      if (!exporter || progress.value) return
      const answer = await followed(
        clip,
        () => exporter.session({ clipId: clip.id }),
        (total) => toast.showInfo(counted('started', total)),
      )
      if (answer?.ok) {
        toast.showSuccess(counted('done', answer.subclips))
        tellSkipped(answer.skipped)
      } else if (!isQuiet(answer?.reason)) {
        toast.showError(t(`pages.captures.exportSession.${answer?.reason === 'no-space' ? 'noSpace' : 'failed'}`))
      }
    },

    /** Exports a timeline for the whole file, with its moments. */
    async handOff(clip: LibraryClip, request: HandoffRequest) {
      const answer = await exporter?.handoff({ ...request, clipId: clip.id }).catch(() => undefined)
      if (!answer?.ok) return toast.showError(text(answer?.reason === 'unreadable' ? 'unreadable' : 'failed'))
      const { target, launch } = request
      const file = answer.fileName
      if (target === 'markers' || launch === false) toast.showSuccess(text('written', { file }))
      else {
        const [launched, notFound] = outcomes[target].timeline
        toast.showSuccess(text(answer.launched ? launched : notFound, { app: appOf(target), file }))
      }
      if (answer.moments === 0) toast.showInfo(text('noMoments'))
    },

    /** Exports each moment of a stream recording as its own clip. */
    async exportClips(clip: LibraryClip, request: ClipsExportRequest) {
      if (!exporter || progress.value) return
      const answer = await followed(clip, () => exporter.clips(request))
      if (!answer?.ok) return toast.showError(text((answer && clipProblems[answer.reason]) ?? 'clipsFailed'))
      const [launched, notFound] = outcomes[request.target].clips
      const values = { app: appOf(request.target), folder: answer.folderName }
      toast.showSuccess(text(answer.launched ? launched : notFound, values))
      tellSkipped(answer.skipped)
    },
  }
}
