import { useEventListener, watchDebounced, whenever } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { currentPlayer, forgetBegun, readBegun, writeBegun } from '../../core/session/begun.ts'
import type { PackEditor } from './use-pack-editor.ts'

interface InterruptedDraft {
  packId: string
  /** The name when the template was opened, as new templates have nothing else to tell them apart. */
  name: string
  draft: StylePack
  /** The stored text on which the draft is based. */
  source: string | null
}

const KEPT_AS = 'template'
/** Waits for a pause this long, because dragging changes the template many times a second. */
const PAUSE_MS = 500

/**
 * Keeps unsaved changes when the editor is closed without a question: when the session ends, the window reloads or the
 * machine shuts down. They are restored when the player opens the template again.
 */
export function useInterruptedDraft(document: PackEditor['document'], hasUnsaved: () => boolean) {
  const session = useAuthenticationStore()
  const playerId = currentPlayer()
  let name = ''
  let isKept = false
  /** A discarded draft as text. It isn't stored again unless it changes. */
  let givenUp: string | undefined

  whenever(
    () => document.status === 'ready',
    () => {
      name = document.draft.name
      const interrupted = readBegun<InterruptedDraft>(KEPT_AS, playerId)
      if (interrupted?.packId !== document.packId || (document.isNew && interrupted.name !== name)) return
      forgetBegun(KEPT_AS)
      document.resume(interrupted.draft, interrupted.source)
    },
    { flush: 'sync', immediate: true },
  )

  const textOfUnsaved = () => (hasUnsaved() ? JSON.stringify(document.draft) : undefined)

  function keep() {
    const text = textOfUnsaved()
    if (text === undefined || text === givenUp) return forget()
    const { packId, draft, savedSource: source } = document
    writeBegun<InterruptedDraft>(KEPT_AS, playerId, { packId, name, draft, source })
    isKept = true
  }
  /** Deletes the stored draft, but only if this editor has stored it, as it might belong to another template. */
  function forget() {
    if (isKept) forgetBegun(KEPT_AS)
    isKept = false
  }
  watchDebounced(textOfUnsaved, keep, { debounce: PAUSE_MS, maxWait: 4 * PAUSE_MS })
  useEventListener(window, 'pagehide', keep)
  onScopeDispose(() => (session.isAuthenticated ? forget() : keep()))

  return {
    giveUp() {
      givenUp = textOfUnsaved()
      forget()
    },
  }
}
