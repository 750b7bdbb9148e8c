interface HeldModifiers {
  ctrlKey: boolean
  altKey: boolean
  shiftKey: boolean
  metaKey: boolean
}
export interface KeyPress extends HeldModifiers {
  keycode: number
}
export interface MousePress extends HeldModifiers {
  /** 1 left, 2 right, 3 middle, 4 and 5 at the side. */
  button: number
}
export type KeyHookMessage = { type: 'ready' } | ({ type: 'keydown' } & KeyPress) | ({ type: 'mousedown' } & MousePress)

/** What the host says while it wants to hear of the mouse, and once it no longer does. */
export const MOUSE_WANTED = 'mouse'
export const MOUSE_UNWANTED = 'no mouse'

/** Longer than any keyboard waits before it repeats a key; a release that was never reported is forgotten after it. */
const REPEAT_GAP_MS = 1_500

const tell = (message: KeyHookMessage) => process.stdout.write(`${JSON.stringify(message)}\n`)
const modifiers = ({ ctrlKey, altKey, shiftKey, metaKey }: HeldModifiers) => ({ ctrlKey, altKey, shiftKey, metaKey })

/** How a key hook's process tells the host of presses, one JSON object a line. It ends with the host. */
export function reportKeys() {
  const lastDownAt = new Map<number, number>()
  // The host's end of the pipe closes when it goes, however it goes.
  process.stdin.on('end', () => process.exit(0)).resume()

  return {
    ready: () => tell({ type: 'ready' }),
    /** A key that is held down repeats; only its first press counts. */
    keyDown(press: KeyPress) {
      const repeats = performance.now() - (lastDownAt.get(press.keycode) ?? -Infinity) < REPEAT_GAP_MS
      lastDownAt.set(press.keycode, performance.now())
      if (!repeats) tell({ type: 'keydown', keycode: press.keycode, ...modifiers(press) })
    },
    keyUp: (keycode: number) => void lastDownAt.delete(keycode),
    mouseDown: (press: MousePress) => tell({ type: 'mousedown', button: press.button, ...modifiers(press) }),
  }
}
