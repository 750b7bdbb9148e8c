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
    // If the app's browser can't lock the rotation, the screen rotates with the phone.
  }
}

export function lockPortrait() {
  if (isPhone() && holds === 0) void turn((orientation) => orientation.lock?.('portrait'))
}

/** Allows the phone app to rotate. It is locked to portrait while nobody has called this. */
export function holdRotation() {
  holds += 1
  void turn((orientation) => orientation.unlock?.())
}

export function releaseRotation() {
  holds = Math.max(0, holds - 1)
  if (isPhone()) lockPortrait()
  else if (holds === 0) void turn((orientation) => orientation.unlock?.())
}

/** Allows the phone to rotate while this screen is open. */
export function useFreeRotation() {
  holdRotation()
  onScopeDispose(releaseRotation)
}

/** Allows the phone to rotate while anything is in full screen. Returns a function that ends this. */
export function watchFullscreenRotation(): () => void {
  const leaving = new AbortController()
  const { signal } = leaving
  let isFull = false
  function follow() {
    if (isFull === !!document.fullscreenElement) return // another element has replaced the one in full screen
    isFull = !isFull
    if (isFull) holdRotation()
    else releaseRotation()
  }
  document.addEventListener('fullscreenchange', follow, { signal })
  document.addEventListener('webkitbeginfullscreen', holdRotation, { capture: true, signal })
  document.addEventListener('webkitendfullscreen', releaseRotation, { capture: true, signal })
  return () => leaving.abort()
}
