import { whenever } from '@vueuse/core'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { useBegun } from '../../core/session/begun.ts'
import type { PackEditor } from './use-pack-editor.ts'

interface InterruptedDraft {
  draft: StylePack
  /** The stored text on which the draft is based. */
  source: string | null
}

/** Dragging changes the template many times a second. */
const PAUSE_MS = 500

/**
 * Keeps unsaved changes when the editor is closed without a question: when the session ends, the window reloads or the
 * machine shuts down. They are restored when the player opens the template again.
 */
export function useInterruptedDraft(document: PackEditor['document'], hasUnsaved: () => boolean) {
  /** New templates have nothing but their first name to tell them apart. */
  let name = ''
  const begun = useBegun<InterruptedDraft>(
    () => `template ${document.isNew ? name : document.packId}`,
    () => (hasUnsaved() ? { draft: document.draft, source: document.savedSource } : undefined),
    { pauseMs: PAUSE_MS },
  )
  whenever(
    () => document.status === 'ready',
    () => {
      name = document.draft.name
      const left = begun.take()
      if (left) document.resume(left.draft, left.source)
    },
    { flush: 'sync', immediate: true },
  )
  return { giveUp: begun.forget }
}
