import { useEventListener, watchDebounced } from '@vueuse/core'
import { type MaybeRefOrGetter, onScopeDispose, toValue, watch } from 'vue'
import { useAuthenticationStore } from './auth-store.ts'
import { draftChange, type DraftPlace, forgetDraft, newestDraft, takeOverFromGuest, writeDraft } from './kept-drafts.ts'

export const currentPlayer = () => useAuthenticationStore().currentUser?.userId ?? ''

interface BegunOptions {
  /** Waits for a pause this long before it stores changes, for drafts that change many times a second. */
  pauseMs?: number
}

/**
 * Keeps an unfinished text in case the machine is shut down or the session ends, which close an editor without a
 * question. `thing` tells what is being written. `read` returns the present contents; undefined when there is nothing
 * to keep.
 */
export function useBegun<Content extends object>(
  thing: MaybeRefOrGetter<string>,
  read: () => Content | undefined,
  { pauseMs = 0 }: BegunOptions = {},
) {
  let userId = currentPlayer()
  /** Once the session has ended or the editor has gone, the stored draft is left alone. */
  let isPlayerHere = true
  let place: DraftPlace | undefined
  /** The contents that were last stored or given up, as text. */
  let settled: string | undefined
  /** Another tab has posted this draft. What is written here from now on is another one. */
  let isPosted = false

  const textNow = () => JSON.stringify(read())
  const ownPlace = () => (place ??= { userId, thing: toValue(thing), id: crypto.randomUUID() })

  /** Other tabs that still show the draft keep it. */
  function end() {
    if (place && isPlayerHere) writeDraft(place)
    place = undefined
  }
  function keep() {
    const content = read()
    const text = JSON.stringify(content)
    if (!isPlayerHere || text === settled) return
    settled = text
    if (isPosted) place = undefined
    isPosted = false
    if (place?.thing !== toValue(thing)) end() // a new template has been saved, and is changed further
    if (content) writeDraft(ownPlace(), content)
    else end()
  }
  watchDebounced(textNow, keep, { debounce: pauseMs, maxWait: 4 * pauseMs })
  useEventListener(window, 'pagehide', keep)
  watch(
    currentPlayer,
    (now) => {
      keep() // before the end of the session empties the editor
      if (userId) {
        isPlayerHere = now === userId
        // An editor that the end of the session has emptied leaves the draft to the next one.
        if (!read()) place = undefined
        return
      }
      // A guest has signed in, and goes on writing.
      end()
      userId = now
      settled = undefined
      keep()
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => {
    end()
    isPlayerHere = false
  })

  useEventListener(window, 'storage', (event) => {
    const change = place && draftChange(event)
    if (!change || change.place.id !== place?.id) return
    if (change.isPosted) isPosted = true
    else if (JSON.stringify(change.content) !== settled) {
      // Somebody goes on with it, or gives it up, in another tab. This one stays as it is.
      place = settled = undefined
      keep()
    }
  })

  return {
    /** What the player left there the last time, once. */
    take(): Content | undefined {
      if (place) return undefined
      const wanted = { userId, thing: toValue(thing) }
      if (userId) takeOverFromGuest(userId)
      const left = newestDraft<Content>(wanted)
      place = left?.place
      return left?.content
    },
    /** For a draft that the player has given up. */
    forget() {
      settled = textNow()
      end()
    },
    /**
     * Posts the draft, which is then gone for all tabs. The request's key is the same in all that show the draft, and
     * after a restart, so that the service makes one thing of it.
     */
    async post<Answer>(send: (requestKey: string) => Promise<Answer>): Promise<Answer> {
      const sent = ownPlace()
      const text = textNow()
      const answer = await send(sent.id)
      forgetDraft(sent)
      if (place === sent) {
        place = undefined
        settled = text
        keep() // what was written meanwhile
      }
      return answer
    },
  }
}
