/**
 * Does nothing beyond noting in the console that it is disabled.
 */
export default function redditPixel() {
  console.log('[reddit-pixel] disabled for this environment')
}
