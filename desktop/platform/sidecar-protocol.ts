/**
 * What host and capture sidecar say to each other: one JSON object a line, requests on the sidecar's standard input,
 * replies on its standard output.
 */
export interface WindowInfo {
  /** The executable's file name. */
  processName: string
  title: string
  clientWidth: number
  clientHeight: number
  /** The monitor that counts as the game's, and its origin on the desktop. */
  monitorDevice: string
  monitorLeft: number
  monitorTop: number
  /** The monitor that holds the window. */
  windowMonitorDevice: string
  windowMonitorLeft: number
  windowMonitorTop: number
}

export interface ForegroundInfo extends WindowInfo {
  isGame: boolean
  fullscreen?: boolean
  hwnd?: number
  pid?: number
  processPath?: string
}

export interface GameWindowInfo extends WindowInfo {
  found: boolean
  fullscreen: boolean
}

export interface Frame {
  width: number
  height: number
  pngBase64: string
}

export type SidecarCommand =
  | { cmd: 'capture'; target: 'foreground' | 'game'; pid?: number; executable?: string }
  | { cmd: 'foreground' }
  | { cmd: 'window-alive'; hwnd?: number; pid?: number; executable?: string }
  | { cmd: 'game-window'; pid?: number; executable?: string }
  | { cmd: 'restore-focus' }
export type SidecarRequest = { id: string } & SidecarCommand

export type SidecarAnswer =
  | ({ type: 'captured' } & Frame)
  | ({ type: 'foreground' } & ForegroundInfo)
  | { type: 'windowalive'; alive: boolean }
  | ({ type: 'gamewindow' } & GameWindowInfo)
  | { type: 'focusrestored' }
  | { type: 'error'; message: string }
export type SidecarReply = { id: string } & SidecarAnswer
