/**
 * Loads no script and sends nothing; a call only writes a line to the console.
 */
export default function googleAds() {
  console.log('[google-ads] disabled for this environment')
}
