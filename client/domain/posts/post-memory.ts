import { createMemory } from '../../core/session/memory.ts'
import type { ClipMemory } from '../../widgets/player/use-clip-player.ts'

export interface CaptionDraft {
  text: string
  /** The caption as it was. */
  readonly before: string
  isSaving: boolean
  /** It was opened just now, and not merely scrolled back into view. */
  takesFocus: boolean
}

interface PostMemory {
  isViewCounted: boolean
  /** The picture or clip that was chosen last, from 0. */
  slide: number
  /** By slide. */
  readonly clips: Record<number, ClipMemory>
  /** While the caption is being edited. */
  caption: CaptionDraft | undefined
}

/** What the player did with a post, beyond what the service knows. Cards come and go as the player scrolls; this stays. */
export const postMemory = createMemory<PostMemory>('posts', {
  start: () => ({ isViewCounted: false, slide: 0, clips: {}, caption: undefined }),
  mustStay: ({ caption }) => caption !== undefined,
  keeps({ caption }) {
    const isWritten = caption && caption.text !== caption.before
    return isWritten ? { caption: { ...caption, isSaving: false, takesFocus: false } } : undefined
  },
})
