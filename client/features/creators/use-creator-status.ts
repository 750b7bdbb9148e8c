/*
 * Reads the viewer's state in the creator program and reduces it, together with the login and the
 * progress of the read, to one offer that the page can switch on. Focusing the window reads it
 * again.
 */
import { useEventListener } from '@vueuse/core'
import { computed } from 'vue'
import { useRead } from '../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { type CreatorStatus, mayApply, useCreatorsApi } from '../../domain/creators/creators-api.ts'

/** What the page offers to the viewer. */
export type CreatorOffer = CreatorStatus['state'] | 'LOGGED_OUT' | 'FAILED' | 'LOADING'

/** The viewer's state in the creator program. */
export function useCreatorStatus() {
  const session = useAuthenticationStore()
  const { getMyStatus } = useCreatorsApi()
  // The session is looked at on each read, so a refresh after logging in asks the service.
  const read = useRead<CreatorStatus, 'error' | 'signed-out'>(async () =>
    session.currentUser ? getMyStatus() : { status: 'signed-out' },
  )
  // Staff may have decided about an application meanwhile.
  useEventListener(window, 'focus', read.refresh)

  // The order matters: a logged-out viewer never sees a status that is still held from before, and
  // a held status wins over a failed read.
  const offer = computed<CreatorOffer>(() => {
    if (!session.currentUser) return 'LOGGED_OUT'
    if (!read.data) return read.status === 'error' ? 'FAILED' : 'LOADING'
    return mayApply(read.data) ? 'NOT_APPLIED' : read.data.state
  })
  return { status: computed(() => read.data), offer, load: read.load, refresh: read.refresh }
}
export type CreatorStanding = ReturnType<typeof useCreatorStatus>
