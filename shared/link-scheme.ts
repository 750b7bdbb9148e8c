/** The system hands links that begin so to the desktop program. */
export const LINK_SCHEME = 'kestova-desktop'
