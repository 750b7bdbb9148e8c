// Runs as a process of its own: reports each press of a key or mouse button as one JSON object a line.
import { uIOhook } from 'uiohook-napi'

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

const tell = (message: KeyHookMessage) => process.stdout.write(`${JSON.stringify(message)}\n`)
const modifiers = ({ ctrlKey, altKey, shiftKey, metaKey }: HeldModifiers) => ({ ctrlKey, altKey, shiftKey, metaKey })

/** Longer than any keyboard waits before it repeats a key; a release that was never reported is forgotten after it. */
const REPEAT_GAP_MS = 1_500
const lastDownAt = new Map<number, number>()

uIOhook.on('keydown', (press) => {
  // A key that is held down repeats; only its first press counts.
  const repeats = performance.now() - (lastDownAt.get(press.keycode) ?? -Infinity) < REPEAT_GAP_MS
  lastDownAt.set(press.keycode, performance.now())
  if (repeats) return
  tell({ type: 'keydown', keycode: press.keycode, ...modifiers(press) })
})
uIOhook.on('keyup', ({ keycode }) => lastDownAt.delete(keycode))
uIOhook.on('mousedown', (press) => tell({ type: 'mousedown', button: Number(press.button), ...modifiers(press) }))

uIOhook.start()
tell({ type: 'ready' })

// The host's end of the pipe closes when it goes, however it goes.
process.stdin.on('end', () => process.exit(0)).resume()
