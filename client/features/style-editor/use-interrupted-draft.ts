import { useEventListener, whenever } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import type { PackEditor } from './use-pack-editor.ts'

interface InterruptedDraft {
  playerId: string | undefined
  packId: string
  /** As it was opened: new templates have nothing else that tells them apart. */
  name: string
  draft: StylePack
  /** The stored text from which it was begun. */
  source: string | null
}

const KEPT_AS = 'kestova.styleEditor.interrupted'

function keep(interrupted: InterruptedDraft) {
  try {
    sessionStorage.setItem(KEPT_AS, JSON.stringify(interrupted))
  } catch {
    // No storage: nothing can be done for it.
  }
}

function kept(): InterruptedDraft | undefined {
  try {
    return (JSON.parse(sessionStorage.getItem(KEPT_AS) ?? 'null') as InterruptedDraft | null) ?? undefined
  } catch {
    return undefined
  }
}

/**
 * The editor goes without a question when the session ends, and when the program's window is loaded anew. What was not
 * saved then waits for the player to open the template again.
 */
export function useInterruptedDraft(document: PackEditor['document'], hasUnsaved: () => boolean) {
  const session = useAuthenticationStore()
  const playerId = session.currentUser?.userId
  let name = ''

  whenever(
    () => document.status === 'ready',
    () => {
      name = document.draft.name
      const interrupted = kept()
      if (interrupted?.playerId !== playerId || interrupted?.packId !== document.packId) return
      if (document.isNew && interrupted.name !== name) return
      document.resume(interrupted.draft, interrupted.source)
      sessionStorage.removeItem(KEPT_AS)
    },
    { flush: 'sync', immediate: true },
  )

  function interrupt() {
    const { packId, draft, savedSource: source } = document
    if (hasUnsaved()) keep({ playerId, packId, name, draft, source })
  }
  useEventListener(window, 'pagehide', interrupt)
  onScopeDispose(() => session.isAuthenticated || interrupt())
}
