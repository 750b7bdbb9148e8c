import type { WindowFrames } from './window-frame.ts'

/** A part of the desktop, or of a window, in the pixels of the screen. */
export interface Area {
  left: number
  top: number
  width: number
  height: number
}

export interface Monitor extends Area {
  name: string
  /** How many pixels each of the browser's points has there. */
  scale: number
}

interface OwnedWindow {
  id: number
  pid: number | undefined
}

export interface DesktopWindow extends OwnedWindow, Area {
  title: string
  fullscreen: boolean
  minimized: boolean
}

/** What can be recorded: a part of the desktop, or of one window. */
export interface PictureSource extends Area {
  windowId?: number
}

/** The windows of all programs. The place of a window is that of its content, without the frame. */
export interface DesktopWindows {
  /** The one on top first. */
  list(): Promise<readonly OwnedWindow[]>
  /** The window that has the keyboard. */
  foreground(): Promise<DesktopWindow | undefined>
  /** Undefined when there is no such window any more. */
  read(id: number): Promise<DesktopWindow | undefined>
  focus(id: number): Promise<void>
  /** The primary one first. */
  monitors(): Promise<readonly Monitor[]>
  /** Whether the system hides the player's desktop: behind its lock, or while it asks for more rights. */
  isLocked(): Promise<boolean>
  /**
   * Lets the whole of a window be recorded, also what others cover or what lies off the screen. Answers how to end that;
   * undefined where the desktop cannot do it.
   */
  keepPicture(id: number): Promise<(() => void) | undefined>
  /** How the media tool can see this desktop, the best way first. Every tool knows the last. */
  readonly pictureWays: readonly PictureWay[]
}

export interface PictureWay {
  /** What the media tool calls it. */
  name: string
  /** It records a window's own frames, whenever the window draws one. The others record the screen at an even rate. */
  asksWindow: boolean
  /** What a recording of a window shows; undefined while there is nothing of it to see. */
  pictureOf(window: DesktopWindow): Promise<PictureSource | undefined>
  /**
   * The media tool's arguments for recording a picture, with wall-clock times. Undefined when it can't be recorded this
   * way.
   */
  inputOf(picture: PictureSource, options: PictureOptions): string[] | undefined
}

export interface PictureOptions {
  frameRate: number
  /** Lines of the recording. Ways that can scale pictures down without the processor do so. */
  maxHeight?: number | undefined
  hidesPointer?: boolean
}

/** What the system's desktop does for this program, with one side for each system. */
export interface Desktop {
  readonly windows: DesktopWindows
  /** For the windows that are the program's own. */
  readonly frames: WindowFrames
  close(): void
}

export async function openDesktop(): Promise<Desktop> {
  const side = process.platform === 'win32' ? import('./win32/win32-desktop.ts') : import('./x11/x11-desktop.ts')
  return (await side).openDesktop()
}

/** The monitor that holds the middle of a window, else the first. */
export function monitorOf(window: Area, monitors: readonly Monitor[]): Monitor | undefined {
  const x = window.left + window.width / 2
  const y = window.top + window.height / 2
  const holds = ({ left, top, width, height }: Monitor) => x >= left && x < left + width && y >= top && y < top + height
  return monitors.find(holds) ?? monitors[0]
}
