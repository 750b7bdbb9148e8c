const PAUSE_COMMAND = JSON.stringify({ event: 'command', func: 'pauseVideo', args: [] })
const EMBEDDED_PLAYERS = 'iframe[src*="youtube-nocookie.com"], iframe[src*="youtube-embed"]'
const REFUSALS = new Set(['AbortError', 'NotAllowedError'])

/** The browser did not let a video play, or it was paused again at once: nothing is broken. */
export const isPlayRefusedError = (error: unknown) => error instanceof DOMException && REFUSALS.has(error.name)

const rules = new WeakMap<HTMLMediaElement, () => boolean>()

/** A player may refuse to go on by itself, for instance once it has left the screen. */
export const setResumeRule = (media: HTMLMediaElement, rule: () => boolean) => rules.set(media, rule)
export const dropResumeRule = (media: HTMLMediaElement) => rules.delete(media)
export const mayResume = (media: HTMLMediaElement) => rules.get(media)?.() ?? true

/** Pauses what plays while the window is away, and lets exactly that go on afterwards. */
export function createMediaSuspender() {
  let paused: HTMLMediaElement[] = []

  return {
    suspend() {
      const playing = [...document.querySelectorAll<HTMLMediaElement>('video, audio')].filter((media) => !media.paused)
      for (const media of playing) media.pause()
      paused = [...new Set([...paused, ...playing])]
      for (const frame of document.querySelectorAll<HTMLIFrameElement>(EMBEDDED_PLAYERS)) {
        frame.contentWindow?.postMessage(PAUSE_COMMAND, '*')
      }
    },

    resume() {
      const waiting = paused
      paused = []
      for (const media of waiting) {
        if (!media.isConnected || !media.paused || !mayResume(media)) continue
        media.play().catch((error: unknown) => {
          if (!isPlayRefusedError(error)) throw error
        })
      }
    },
  }
}
