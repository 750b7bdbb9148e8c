import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Questions } from '../dialogs/questions.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { FileEdits } from './file-edits.ts'
import type { Viewer } from './viewer.ts'

/** The reason for copying another program's clip. */
type CopyIntent = 'captions' | 'style' | 'mark'

interface Copy {
  id: string
  /** Undefined until the library lists it. */
  clip: LibraryClip | undefined
}

interface OwnCopiesOptions {
  local: LocalCaptures
  viewer: Viewer
  questions: Questions
  edits: FileEdits
}

export type OwnCopies = ReturnType<typeof useOwnCopies>

/** Other programs' clips are never changed. Edits are made to a copy in Kestova's own folder, if the player agrees. */
export function useOwnCopies({ local, viewer, questions, edits }: OwnCopiesOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const isCopying = ref(false)

  /** Replaces the original by the copy in the list. */
  async function copyIntoLibrary(clip: LibraryClip): Promise<Copy | undefined> {
    const answer = await getBridge()
      ?.media.adoptClipForCaptions(clip.id)
      .catch(() => undefined)
    if (!answer?.ok) {
      toast.showError(t('pages.captures.adopt.failed'))
      return undefined
    }
    await local.refreshClips().catch(() => {})
    const copy = local.clips.value.find(({ id }) => id === answer.clipId)
    if (copy && copy.id !== clip.id) {
      // Opens the copy before the original is removed, as the viewer would close without its clip.
      if (viewer.isOpen(clip) && !viewer.openById(copy.id)) viewer.close()
      await local.hideClip(clip.id)
    }
    return { id: answer.clipId, clip: copy }
  }

  return {
    ask(clip: LibraryClip, intent: CopyIntent, use: (copy: Copy) => unknown) {
      if (edits.isBusy(clip.id)) return
      const close = questions.ask(() => ({
        title: t(`pages.captures.adopt.title.${intent}`),
        texts: [t('pages.captures.adopt.body', { source: clip.sourceName })],
        cancel: t('pages.captures.trim.cancel'),
        itemId: clip.id,
        isHeld: isCopying.value,
        choices: [
          {
            label: t(`pages.captures.adopt.${isCopying.value ? 'copying' : 'confirm'}`),
            busy: isCopying.value,
            async run() {
              isCopying.value = true
              const copy = await copyIntoLibrary(clip)
              isCopying.value = false
              close()
              if (copy) await use(copy)
            },
          },
        ],
      }))
    },
  }
}
