import { createSharedComposable } from '@vueuse/core'
import { computed } from 'vue'
import { useRead } from '../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useCreatorsApi, type CreatorDashboard } from './creators-api.ts'

/** One dashboard for all screens that show a part of it. */
export const useCreatorDashboard = createSharedComposable(() => {
  const session = useAuthenticationStore()
  const { getMyDashboard } = useCreatorsApi()
  const read = useRead<CreatorDashboard, 'error' | 'not-found'>(
    async () => (session.currentUser ? getMyDashboard() : { status: 'not-found' }),
    { isLazy: true },
  )

  return {
    dashboard: computed(() => read.data),
    loaded: computed(() => read.status !== 'idle' && read.status !== 'loading'),
    /** What is known stays, unless it is to be read anew. */
    async load(userId: string | undefined, force = false) {
      if (userId && read.status === 'idle') await read.load()
      else if (userId && force) await read.refresh()
    },
  }
})
