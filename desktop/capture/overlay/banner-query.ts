/** What a banner says. It travels to the page as the query of its address, so all of it is text. */
export interface BannerQuery {
  /** Missing for the banner that tells the capture keys. */
  mode?: 'clip-taken' | 'clip-error' | 'auto-clip' | 'auto-clip-off' | 'snip-taken' | 'snip-error' | 'capture-locked'
  /** The moment of an automatic clip, or why capture is locked. */
  reason?: string
  /** Names of keys, and of controller buttons. */
  hotkey?: string
  snip?: string
  quickSnip?: string
  hotkeyPad?: string
  snipPad?: string
  quickSnipPad?: string
  /** The banner stays until another one comes. */
  persist?: '1'
  /** The player has muted this banner's sound. */
  chime?: 'off'
}

export const BANNER_PAGE = 'banner.html'
export const BANNER_MS = 5_000
