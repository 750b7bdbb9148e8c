import type { EventMember, Family, Handlers } from '../../shared/bridge/define.ts'
import type { BridgeObjectName } from '../../shared/bridge/index.ts'
import type { SystemTexts } from '../texts/system-texts.ts'
import type { TestControl } from './test-control.ts'
import type { DesktopWindows } from './windows/desktop.ts'

/** Takes a listener away again. */
export type Unsubscribe = () => void

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

export interface Display {
  id: string
  /** The operating system's name of the output, as the capture sidecar names it too. */
  name: string
  bounds: Rectangle
  /** The bounds less task bars and docks. */
  workArea: Rectangle
  primary: boolean
  scaleFactor: number
}

/**
 * What the host uses of the player's desktop: windows, dialogs, notices, a tray icon, secrets and more. Everything that
 * shows or asks something goes through here, so that tests can answer it.
 */
export interface DesktopRuntime {
  readonly app: AppIdentity
  readonly instance: SingleInstance
  /** Fails with what is missing: a display, a browser, or an answer of that browser. */
  canOpenWindows(): Promise<void>
  /** The name and version of the browser that shows the windows; undefined while there is none. */
  browserProduct(): string | undefined
  readonly windows: Windows
  /** The windows of all programs. */
  readonly desktopWindows: DesktopWindows
  /** Opens a page that works for the host alone, and that no window shows. */
  openUnseenPage(path: string): Promise<UnseenPage>
  readonly bridge: BridgeHost
  readonly pages: PageServer
  readonly dialogs: Dialogs
  readonly notices: Notices
  readonly secrets: Secrets
  readonly system: SystemServices
  /** The icon in the system tray; undefined when the desktop has no place for one. */
  createTray(options: TrayOptions): Tray | undefined
  /** Looks in and answers for a test; there in quality-assurance mode alone. */
  readonly testControl?: TestControl
  /** Closes every window and the browser behind them. */
  close(): Promise<void>
}

export interface AppIdentity {
  readonly version: string
  /** The desktop's language, such as "en-US". */
  readonly locale: string
  /** False while the program runs from its sources. */
  readonly packaged: boolean
  /** The arguments of this start, without the executable and the script. */
  readonly startArguments: readonly string[]
  readonly folders: {
    /** Settings, indexes and caches of this user. */
    readonly userData: string
    /** The program's own files. */
    readonly application: string
    readonly videos: string
    readonly pictures: string
    readonly downloads: string
    readonly documents: string
    /** For this start alone; nobody else on this computer may enter. */
    readonly temp: string
  }
}

export interface SingleInstance {
  /**
   * False when another instance of this user runs; it has then been given this start's arguments. Fails where no
   * instance can be told from another, such as in a folder that cannot be written.
   */
  claim(): Promise<boolean>
  /** The application folder of the other instance, if that has told it. */
  runningFrom(): string | undefined
  release(): void
  onSecondStart(listener: (startArguments: readonly string[]) => void): Unsubscribe
}

export interface WindowOptions {
  /** Names the window for the program; its size and place are not remembered. */
  name: string
  /** A path on the application's own origin, such as "/" or "/pages/banner.html?kind=clip". */
  path: string
  /** The bridge object that its page gets; the host answers a channel only to pages of the object it belongs to. */
  bridge?: BridgeObjectName
  /**
   * Answers the requests of this window's page alone, before those that `BridgeHost.handle` took. A page that has been
   * replaced then still speaks for nobody but itself.
   */
  answers?: Handlers<Family>
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  x?: number
  y?: number
  /** False opens nothing until `show` is called. */
  show?: boolean
  frameless?: boolean
  alwaysOnTop?: boolean
  fullScreen?: boolean
  /** Never takes the keyboard from the game. */
  focusable?: boolean
  skipTaskbar?: boolean
  /** Asks for a transparent background. No browser supports that yet, so the page should fill its window. */
  transparent?: boolean
  /** The visible parts of the window while it appears and disappears. `share` goes from 0 to 1 and back. */
  shape?: (share: number) => readonly Rectangle[]
  /** The pointer reaches what lies behind the window. */
  passThrough?: boolean
  backgroundColor?: string
  /** Records in a window that nobody sees: the microphone alone, or the camera with it. */
  captureDevices?: RecordingDevice
}

export interface WindowEvents {
  /** The page has finished loading. */
  loaded: void
  /** After `loaded`: the page is one that was left before, and listens as it did then. */
  returned: void
  'load-failed': { code: number; description: string; address: string }
  /** The page that was there has gone: to another document, or with its window. */
  navigated: void
  focus: void
  blur: void
  hide: void
  show: void
  maximize: void
  unmaximize: void
  /** The user closed it, or the host did. */
  closed: void
}

export interface AppWindow {
  readonly name: string
  readonly isLoading: boolean
  readonly isVisible: boolean
  readonly isMinimized: boolean
  readonly isMaximized: boolean
  readonly isFullScreen: boolean
  readonly isFocused: boolean
  readonly isClosed: boolean
  readonly bounds: Rectangle
  on<E extends keyof WindowEvents>(event: E, listener: (detail: WindowEvents[E]) => void): Unsubscribe
  show(options?: { focus?: boolean }): Promise<void>
  /** Takes the window off the screen and out of the taskbar, while its page goes on. Opens the page if there is none. */
  hide(): Promise<void>
  focus(): Promise<void>
  minimize(): Promise<void>
  maximize(): Promise<void>
  restore(): Promise<void>
  setBounds(bounds: Partial<Rectangle>): Promise<void>
  raise(): Promise<void>
  /** Loads a path; the present one again when none is given. */
  load(path?: string): Promise<void>
  close(): Promise<void>
  /** As if its user had closed it by its frame. */
  askToClose(): Promise<void>
}

/**
 * "hide" hides the window until `show`, "stay" leaves it open. That is possible only with `hasPage`: often the page has
 * already gone when the host is asked.
 */
export type CloseDecider = (hasPage: boolean) => 'close' | 'hide' | 'stay'

export interface Windows {
  open(options: WindowOptions): AppWindow
  all(): readonly AppWindow[]
  displays(): Promise<readonly Display[]>
  /** Asked on each close request of the user for a window of this name. */
  decideClose(name: string, decide: CloseDecider): void
}

export interface UnseenPage {
  /** Calls a global function of the page. What passes either way is JSON. */
  ask<Answer>(name: string, argument?: unknown): Promise<Answer>
  close(): Promise<void>
}

export interface BridgeHost {
  /** Answers the requests of one family. The compiler asks for every handler. */
  handle<F extends Family>(family: F, handlers: Handlers<F>): void
  /** Tells the page of the named window, or of the main window. Without such a window nothing happens. */
  send<Payload>(event: EventMember<Payload>, payload: Payload, windowName?: string): void
}

export interface PageServer {
  /** The application's own origin, a secure context that only its windows can reach. */
  readonly origin: string
  /** Serves a further part of the origin, such as "/media/", or one file. The handler answers the whole request. */
  serve(prefix: string, handler: (request: PageRequest) => Promise<Response> | Response): void
}

export interface PageRequest {
  readonly method: string
  /** Percent-decoded, without the prefix. */
  readonly path: string
  readonly url: URL
  readonly headers: Headers
  /** Ends when the page gives up waiting. */
  readonly signal: AbortSignal
}

export interface MessageBox {
  type: 'question' | 'info' | 'warning' | 'error'
  title: string
  message: string
  detail?: string
  buttons: readonly string[]
  defaultButton?: number
  /** The answer when the box is closed without one. */
  cancelButton?: number
}

export interface FileFilter {
  name: string
  /** Without the dot. */
  extensions: readonly string[]
}

export interface Dialogs {
  /** Answers the index of the chosen button. */
  message(box: MessageBox): Promise<number>
  /** Answers the chosen paths, none when the user cancelled. */
  open(options: {
    title?: string
    kind: 'file' | 'files' | 'folder'
    startIn?: string
    /** The text of the button that confirms the choice. */
    button?: string
    /** The chosen folder may be one that is still to be made. */
    takesNewFolder?: boolean
    filters?: readonly FileFilter[]
  }): Promise<readonly string[]>
  save(options: { suggestedPath?: string; filters?: readonly FileFilter[] }): Promise<string | undefined>
  /** Tells in which language files and folders are chosen: English until then. */
  speak(texts: () => SystemTexts): void
}

export interface Notices {
  /** Shows a system notification; resolves once it is clicked or gone. */
  show(notice: { title: string; body: string; onClick?: () => void }): void
}

export interface Secrets {
  /**
   * Loads the key for these data, or for new secrets. Resolves when that is done or refused. A keyring may first ask
   * its user for a password; new secrets are encrypted with another key until then.
   */
  prepare(data?: Uint8Array): Promise<void>
  /** Whether this machine can encrypt for the signed-in user. */
  isAvailable(): boolean
  encrypt(text: string): Uint8Array
  /** Undefined while the keyring is locked. Throws for data that were changed, or whose key has gone. */
  decrypt(data: Uint8Array): string | undefined
}

export type RecordingDevice = 'camera' | 'microphone'
export type DeviceAccess = 'granted' | 'denied' | 'unknown'

export interface SystemServices {
  /**
   * Opens a web page or a mail in the user's own program; false if none took it. Refuses every scheme but http, https
   * and mailto.
   */
  openExternal(address: string): Promise<boolean>
  /** Shows a file in the file manager, selected where the system can. */
  reveal(path: string): Promise<boolean>
  openFolder(path: string): Promise<boolean>
  moveToTrash(path: string): Promise<boolean>
  /** Makes this program the one that opens links of a scheme. */
  registerLinkScheme(scheme: string): Promise<boolean>
  /** Whether its user lets programs record with it; "unknown" where the system has no say in that. */
  deviceAccess(device: RecordingDevice): Promise<DeviceAccess>
  /** Opens the system's own page about that. False where there is none. */
  openDevicePrivacy(device: RecordingDevice): Promise<boolean>
  readonly loginItem: {
    /** Starts the program with these arguments when the user signs in to the machine; undefined ends that. */
    set(startArguments: readonly string[] | undefined): Promise<void>
    /** Whether the system opened this start by itself. */
    readonly openedHidden: boolean
  }
}

export interface TrayMenuItem {
  label?: string
  kind?: 'item' | 'checkbox' | 'separator'
  checked?: boolean
  onClick?: () => void
}

export interface TrayOptions {
  iconPath: string
  tooltip: string
  onOpen: () => void
}

export interface Tray {
  setMenu(items: readonly TrayMenuItem[]): void
  destroy(): void
}
