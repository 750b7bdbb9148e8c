import { computed, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip, TrimSection } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { isOwnCapture } from '../../../domain/captures/items.ts'
import type { FileEdit, Progress, TrimRequest } from '../../editor/index.ts'
import type { CloudCopies } from '../cloud/cloud-copies.ts'
import type { Questions } from '../dialogs/questions.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { type EditFailure, NOT_STORED, useEditFailure } from './edit-failure.ts'
import type { Viewer } from './viewer.ts'

interface EditResult {
  ok: boolean
  /** The clip with the result. */
  clipId?: string
  /** Why there is none. */
  message?: EditFailure
}

interface Edit {
  clip: LibraryClip
  kind: FileEdit
  run: () => Promise<EditResult>
  success?: string
  failure: string
  /** The result is a new clip, and the clip's own file stays unchanged. */
  makesCopy?: boolean
}

interface FileEditsOptions {
  local: LocalCaptures
  cloud: CloudCopies
  viewer: Viewer
  questions: Questions
}

const textsOf = (group: string, names: readonly [title: string, body: string, confirm: string]) => ({
  title: `pages.captures.${group}.${names[0]}`,
  body: `pages.captures.${group}.${names[1]}`,
  confirm: `pages.captures.${group}.${names[2]}`,
})

/** The running edit. It continues when the player leaves the page, and prevents others until it ends. */
const lock = shallowRef<{ itemId: string; kind: FileEdit; progress?: Progress }>()

/** All edits that rewrite a clip's file. Only one runs at a time. */
export function useFileEdits({ local, cloud, viewer, questions }: FileEditsOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const failureText = useEditFailure()
  const isLocked = computed(() => lock.value !== undefined)
  const micClip = shallowRef<LibraryClip>()
  const isMicOpen = ref(false)

  /** Releases the file in the viewer first, as some systems can't replace a file while it is being played. */
  async function edit({ clip, kind, run, success, failure, makesCopy = false }: Edit): Promise<boolean> {
    if (lock.value) return false
    lock.value = { itemId: clip.id, kind }
    const wasOpen = viewer.isOpen(clip)
    const holdsFile = wasOpen && !makesCopy
    if (holdsFile) viewer.player.value?.releaseVideo()
    const since = Date.now()
    const result = await run().catch(() => ({ ok: false }) as EditResult)
    if (result.ok) {
      if (!makesCopy) cloud.unlink(clip.id, since)
      await local.refreshClips().catch(() => {})
      if (success) toast.showSuccess(t(success))
      if (wasOpen && viewer.isOpen(clip)) await viewer.follow(result.clipId ?? clip.id)
    } else {
      if (holdsFile) viewer.player.value?.reloadVideo()
      toast.showError(failureText(failure, result))
    }
    lock.value = undefined
    return result.ok
  }

  /**
   * Makes clips from sections of a stream recording, one after another. Returns the clip for each section that could be
   * cut. Undefined while another edit is running, or if none could be cut, which the player is told.
   */
  async function cutSections(
    clip: LibraryClip,
    sections: readonly TrimSection[],
  ): Promise<(string | undefined)[] | undefined> {
    if (lock.value) return undefined
    const made: (string | undefined)[] = []
    let refusal: EditResult | undefined
    for (const [done, { startSec, endSec }] of sections.entries()) {
      lock.value = { itemId: clip.id, kind: 'sections', progress: { done, total: sections.length } }
      const cut: EditResult = await local.trimClip(clip.id, startSec, endSec).catch(() => ({ ok: false }))
      made.push(cut.clipId)
      if (!cut.ok) refusal = cut
    }
    await local.refreshClips().catch(() => {})
    lock.value = undefined
    if (made.some(Boolean)) return made
    toast.showError(failureText('pages.captures.trim.error', refusal))
    return undefined
  }

  const setMuted = (clip: LibraryClip, muted: boolean) =>
    edit({
      clip,
      kind: 'mute',
      run: async () => {
        const changed = await local.setClipMuted(clip.id, muted)
        return changed?.muted === muted ? { ok: true, clipId: changed.id } : NOT_STORED
      },
      failure: 'pages.captures.mute.error',
    })

  /** Another program's file is never changed: Kestova only remembers to play it without sound. */
  async function muteImported(clip: LibraryClip) {
    const since = Date.now()
    const changed = await local.setClipMuted(clip.id, !clip.muted).catch(() => undefined)
    if (changed && changed.muted !== clip.muted) cloud.unlink(clip.id, since)
    else toast.showError(failureText('pages.captures.mute.error', NOT_STORED))
  }

  /**
   * Whether the player has opened another clip while this one was being downloaded. A question about it would be
   * misleading there.
   */
  const isLeft = (clip: LibraryClip) => viewer.item.value !== undefined && !viewer.isOpen(clip)

  /** Asks, then starts the work and closes the question, so that the viewer can show the progress. */
  function confirm(
    clip: LibraryClip,
    texts: Record<'title' | 'body' | 'confirm', string>,
    run: () => unknown,
    hasFocus = false,
  ) {
    if (lock.value || isLeft(clip)) return
    const close = questions.ask(() => ({
      title: t(texts.title),
      texts: [t(texts.body)],
      cancel: t('pages.captures.trim.cancel'),
      itemId: clip.id,
      choices: [
        {
          label: t(texts.confirm),
          disabled: isLocked.value,
          hasFocus,
          run() {
            close()
            run()
          },
        },
      ],
    }))
  }

  return {
    lock,
    isLocked,
    isBusy: (itemId: string) => lock.value?.itemId === itemId,

    toggleMute(clip: LibraryClip) {
      if (!isOwnCapture(clip)) return muteImported(clip)
      if (clip.muted) return setMuted(clip, false)
      const texts = textsOf('mute', ['confirmTitle', 'confirmBody', 'confirm'])
      return confirm(clip, texts, () => setMuted(clip, true))
    },

    revert(clip: LibraryClip) {
      confirm(clip, textsOf('trim', ['revertTitle', 'revertBody', 'revertConfirm']), () =>
        edit({
          clip,
          kind: 'revert',
          run: () => local.revertClip(clip.id),
          success: 'pages.captures.trim.revertSuccess',
          failure: 'pages.captures.trim.revertError',
        }),
      )
    },

    trim({ item: clip, startSec, endSec }: TrimRequest) {
      if (!viewer.isOpen(clip)) return // the chosen part was lost when the viewer closed
      const makesCopy = !isOwnCapture(clip)
      const ending = makesCopy ? 'Copy' : ''
      const texts = textsOf('trim', [`confirmTitle${ending}`, `confirmBody${ending}`, `confirm${ending}`])
      const save = () =>
        edit({
          clip,
          kind: 'trim',
          run: () => local.trimClip(clip.id, startSec, endSec),
          success: `pages.captures.trim.success${ending}`,
          failure: 'pages.captures.trim.error',
          makesCopy,
        })
      confirm(clip, texts, save, true)
    },

    cutSections,
    joinSections: (clip: LibraryClip, sections: readonly TrimSection[]) =>
      edit({
        clip,
        kind: 'sections',
        run: () => local.trimClipSections(clip.id, sections),
        success: 'pages.captures.vod.cuts.joined',
        failure: 'pages.captures.trim.error',
        makesCopy: true,
      }),

    toggleCamera(clip: LibraryClip) {
      const removes = clip.facecamInClip === true
      const word = removes ? 'remove' : 'add'
      return edit({
        clip,
        kind: `camera-${word}`,
        run: async () => {
          if (removes) return local.removeClipCamera(clip.id)
          const answer = await getBridge()?.facecam.burn({ clipId: clip.id })
          return { ok: answer?.ok === true }
        },
        success: `pages.captures.camera.${word}Success`,
        failure: `pages.captures.camera.${word}Error`,
      })
    },

    micClip,
    isMicOpen,
    openMicVolume(clip: LibraryClip) {
      if (lock.value || isLeft(clip)) return
      micClip.value = clip
      isMicOpen.value = true
    },
    async applyMicGain(gain: number) {
      const clip = micClip.value
      if (!clip) return
      const isDone = await edit({
        clip,
        kind: 'mic',
        run: () => local.setClipMicGain(clip.id, gain),
        success: 'pages.captures.micVolume.success',
        failure: 'pages.captures.micVolume.error',
      })
      if (isDone) isMicOpen.value = false
    },
  }
}
export type FileEdits = ReturnType<typeof useFileEdits>
