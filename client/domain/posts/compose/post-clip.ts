import { watch } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { takeGuestResume } from '../../../core/session/sign-in-routes.ts'
import type { CloudClip } from '../../cloud/index.ts'
import type { GameChoice } from '../../games/game-pick.ts'

/** The post of one clip of the cloud, as `PostClipSheet` shows it. */
export interface ClipPostDraft {
  readonly clip: CloudClip
  caption: string
  title: string
  includeTitle: boolean
  game?: GameChoice
  coverSeconds?: number | undefined
}

const ACTION = 'post-clip'

/** What a guest was about to do: handed to the guest gate, it goes on after the sign-in. */
export const postClipAction = (clipId: string) => ({ action: ACTION, payload: { clipId } })

/** Posts the clip that a sign-in came in between of, once, on the screen where it was asked for. */
export function usePostClipResume(currentPath: () => string, resume: (clipId: string) => void) {
  const session = useAuthenticationStore()

  function take() {
    const payload = takeGuestResume(ACTION, currentPath())?.['payload']
    const clipId = (payload as { clipId?: unknown } | undefined)?.clipId
    if (typeof clipId === 'string') resume(clipId)
  }

  watch(
    () => session.isAuthenticated && !session.oauthPending && !session.oauthReleased,
    (isSettled) => {
      if (isSettled) take()
    },
    { immediate: true },
  )
  return { take }
}
