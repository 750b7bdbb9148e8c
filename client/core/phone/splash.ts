const FADE_MS = 300

/** The phone's shell covers the page with its splash picture until the first screen can be shown. */
export function dismissPhoneSplash() {
  const splash = document.getElementById('phone-splash')
  if (!splash) return
  splash.style.transition = `opacity ${FADE_MS}ms ease-out`
  splash.style.opacity = '0'
  setTimeout(() => splash.remove(), FADE_MS)
}
