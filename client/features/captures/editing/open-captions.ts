/*
 * Returns a function that takes a clip to the caption studio, directly if it is the player's own
 * and otherwise by way of a copy.
 */
import { useRouter } from 'vue-router'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { isOwnCapture } from '../../../domain/captures/items.ts'
import type { FileEdits } from './file-edits.ts'
import type { OwnCopies } from './own-copies.ts'

/** Opens the caption studio with a clip. For another program's clip, it makes a copy first. */
export function useOpenCaptions({ edits, copies }: { edits: FileEdits; copies: OwnCopies }) {
  const router = useRouter()

  async function open(clipId: string) {
    const { navigateWithTransition } = await import('../../editor/index.ts')
    await navigateWithTransition(router, { name: 'caption-studio', params: { clipId } })
  }

  return (clip: LibraryClip) => {
    if (edits.isBusy(clip.id)) return undefined
    if (isOwnCapture(clip)) return open(clip.id)
    // Needs only the copy's id, so the studio opens even if the library doesn't list the copy yet.
    return copies.ask(clip, 'captions', ({ id }) => open(id))
  }
}
