import { useEventListener, watchDebounced, whenever } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { forgetStored, readStoredJson, writeStored } from '../../core/stored-values.ts'
import type { PackEditor } from './use-pack-editor.ts'

interface InterruptedDraft {
  playerId: string | undefined
  packId: string
  /** As it was opened: new templates have nothing else that tells them apart. */
  name: string
  draft: StylePack
  /** The stored text from which it was begun. */
  source: string | null
  /** In epoch milliseconds. */
  keptAt: number
}

const KEPT_AS = 'kestova.styleEditor.interrupted'
/** Whoever comes back a day later begins anew. */
const KEPT_MS = 24 * 60 * 60_000
/** A drag changes the template many times a second. */
const PAUSE_MS = 500

/**
 * The editor goes without a question when the session ends, when the program's window is loaded anew and when the machine
 * is shut down. What was not saved then waits for the player to open the template again.
 */
export function useInterruptedDraft(document: PackEditor['document'], hasUnsaved: () => boolean) {
  const session = useAuthenticationStore()
  const playerId = session.currentUser?.userId
  let name = ''
  let isKept = false
  /** As text; what is changed after that is wanted again. */
  let givenUp: string | undefined

  whenever(
    () => document.status === 'ready',
    () => {
      name = document.draft.name
      const interrupted = readStoredJson(KEPT_AS) as InterruptedDraft | undefined
      if (!interrupted || interrupted.playerId !== playerId || interrupted.packId !== document.packId) return
      if (document.isNew && interrupted.name !== name) return
      forgetStored(KEPT_AS)
      if (Date.now() - interrupted.keptAt < KEPT_MS) document.resume(interrupted.draft, interrupted.source)
    },
    { flush: 'sync', immediate: true },
  )

  const textOfUnsaved = () => (hasUnsaved() ? JSON.stringify(document.draft) : undefined)

  function keep() {
    const text = textOfUnsaved()
    if (text === undefined || text === givenUp) return forget()
    const { packId, draft, savedSource: source } = document
    const interrupted: InterruptedDraft = { playerId, packId, name, draft, source, keptAt: Date.now() }
    writeStored(KEPT_AS, JSON.stringify(interrupted))
    isKept = true
  }
  /** Another template's may lie there. */
  function forget() {
    if (isKept) forgetStored(KEPT_AS)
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
