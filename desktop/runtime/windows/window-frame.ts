import type { Edges } from '../bridge/page-script.ts'
import type { WindowOptions } from '../runtime.ts'

/** What a desktop can do for a window that the browser cannot. */
export interface WindowFrame {
  /**
   * Cuts the window to its shape, or to its page. Must be repeated when its size has changed, because the browser
   * undoes it then.
   */
  shape(): Promise<void>
  /** Lets a window with a shape build up, above the others. Until then it is out of sight. */
  appear(steps: number): Promise<void>
  /** Lets a window with a shape come apart; nothing of it is left to be seen. */
  vanish(): Promise<void>
  fillScreen(): Promise<void>
  /** Puts it above the others without giving it the keyboard. */
  raise(): Promise<void>
  /** Gives it the keyboard. Absent where the browser can always take that itself. */
  focus?(): Promise<void>
  /** Shows it in the taskbar and the pager, or takes it off them. */
  list(isListed: boolean): Promise<void>
  /**
   * Leaves it to the desktop to move or size the window until its user lets go of the button, so that it snaps to the
   * sides of the screen. Absent where the browser does not let go of the pointer.
   */
  follow?(edges: Edges): void
}

export interface WindowFrames {
  /** Whether `frameless` windows really are. */
  readonly canTakeOff: boolean
  /**
   * Finds the window that the browser opens for an address. Undefined where the desktop has no control over it. On a
   * busy machine the window may appear late, but not later than its page, which `arrival` waits for.
   */
  dress(address: string, options: WindowOptions, arrival?: Promise<unknown>): Promise<WindowFrame | undefined>
  /** Notes which window has the keyboard, and gives it back later. */
  holdFocus(): Promise<() => Promise<void>>
}
