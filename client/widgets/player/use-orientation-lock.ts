import { onScopeDispose } from 'vue'
import { isPhone } from '../../core/build.ts'

/** Missing in some browsers. */
interface TurningScreen {
  lock?(orientation: 'portrait'): Promise<void>
  unlock?(): void
}

let holds = 0

async function turn(change: (orientation: TurningScreen) => unknown) {
  try {
    await change(window.screen.orientation)
  } catch {
    // A web view that cannot be locked turns as the phone does.
  }
}

export function lockPortrait() {
  if (isPhone() && holds === 0) void turn((orientation) => orientation.lock?.('portrait'))
}

/** The phone app stays upright, except while somebody holds this. */
export function holdRotation() {
  holds += 1
  void turn((orientation) => orientation.unlock?.())
}

export function releaseRotation() {
  holds = Math.max(0, holds - 1)
  if (isPhone()) lockPortrait()
  else if (holds === 0) void turn((orientation) => orientation.unlock?.())
}

/** Lets the phone turn while this screen is open. */
export function useFreeRotation() {
  holdRotation()
  onScopeDispose(releaseRotation)
}

/** Lets the phone turn while anything fills its screen; the answer ends that. */
export function watchFullscreenRotation(): () => void {
  const leaving = new AbortController()
  const { signal } = leaving
  let isFull = false
  function follow() {
    if (isFull === !!document.fullscreenElement) return // one element took over from another
    isFull = !isFull
    if (isFull) holdRotation()
    else releaseRotation()
  }
  document.addEventListener('fullscreenchange', follow, { signal })
  document.addEventListener('webkitbeginfullscreen', holdRotation, { capture: true, signal })
  document.addEventListener('webkitendfullscreen', releaseRotation, { capture: true, signal })
  return () => leaving.abort()
}
