/** What the client expects of the phone build's shell. Every part but the platform may be missing on a device. */
export interface PhoneRuntime {
  readonly platform: 'iOS' | 'Android'
  /** Begins with the phone app's own scheme, such as "kestova://". */
  readonly scheme: string
  /** Posts a form outside the page, so that no cross-origin rule applies; rejects with the answer's text. */
  postForm(url: string, fields: Record<string, string>): Promise<string>
  /** The system's own browser view above the app. */
  readonly browserView?: {
    isAvailable(): Promise<boolean>
    show(options: BrowserViewOptions, onEvent: (event: 'opened' | 'closed') => void): Promise<void>
    hide(): Promise<void>
  }
  /** Handles a link in the app's own scheme. */
  openLink?(link: string): void
  /** Offers each press of the phone's back button; the phone goes back by itself where the listener answers false. */
  onBackButton?(listener: () => boolean): void
  /** Runs the listener once the phone's own parts can be used. */
  onReady(listener: () => void): void
  readonly push?: PhonePush
  /** The phone's own share sheet. */
  readonly share?: PhoneShare
  /** The app's folder for files that it may lose at any time. */
  readonly cache?: PhoneCache
  openBrowser(url: string, target: '_blank' | '_system', options: string): PhoneBrowser
}

/** Rejects when it fails, and on some phones when the player closes it. */
export type PhoneShare = (request: {
  url?: string
  /** Paths of files on the phone. */
  files?: readonly string[]
  message?: string
  subject?: string
}) => Promise<{ completed: boolean }>

interface PhoneCache {
  /** Fetches a file into the folder, and answers its path. */
  download(url: string, fileName: string): Promise<string>
  remove(path: string): Promise<void>
}

interface BrowserViewOptions {
  url: string
  hidden: boolean
  animated: boolean
  transition?: 'slide'
  barColor?: string
  controlTintColor?: string
}

export interface PhoneBrowser {
  on(event: 'loadstart' | 'loaderror' | 'exit', listener: (event: { url: string }) => void): void
  close(): void
}

export interface PhonePushMessage {
  title?: string
  body?: string
  data?: Readonly<Record<string, string>>
}

export interface PhonePush {
  requestPermission(): Promise<boolean>
  getToken(): Promise<string>
  onTokenRefresh(listener: (token: string) => void): void
  onForegroundMessage(listener: (message: PhonePushMessage) => void): void
  onBackgroundTap(listener: (message: PhonePushMessage) => void): void
}
