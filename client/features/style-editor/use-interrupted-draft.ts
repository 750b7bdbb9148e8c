import { whenever } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { copyOf } from './document/drawable-pack.ts'
import type { PackEditor } from './use-pack-editor.ts'

interface InterruptedDraft {
  playerId: string | undefined
  packId: string
  draft: StylePack
}
let interrupted: InterruptedDraft | undefined

/** When a session ends, its pages go without a question. What was not saved waits for the player's return. */
export function useInterruptedDraft(document: PackEditor['document'], hasUnsaved: () => boolean) {
  const session = useAuthenticationStore()
  const playerId = session.currentUser?.userId

  whenever(
    () => document.status === 'ready',
    () => {
      if (interrupted?.playerId !== playerId || interrupted?.packId !== document.packId) return
      // Another new template is none of its business.
      if (document.isNew && interrupted.draft.name !== document.draft.name) return
      document.draft = interrupted.draft
      interrupted = undefined
    },
    { flush: 'sync', immediate: true },
  )
  onScopeDispose(() => {
    if (session.isAuthenticated || !hasUnsaved()) return
    interrupted = { playerId, packId: document.packId, draft: copyOf(document.draft) }
  })
}
