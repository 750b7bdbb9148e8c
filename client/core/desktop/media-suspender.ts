const PAUSE_COMMAND = JSON.stringify({ event: 'command', func: 'pauseVideo', args: [] })
const EMBEDDED_PLAYERS = 'iframe[src*="youtube-nocookie.com"], iframe[src*="youtube-embed"]'
const HARMLESS = new Set(['AbortError', 'NotAllowedError'])

type MayResume = () => boolean
const rules = new WeakMap<HTMLMediaElement, MayResume>()

/** A player may refuse to go on by itself, for instance once it has left the screen. */
export const setResumeRule = (media: HTMLMediaElement, mayResume: MayResume) => rules.set(media, mayResume)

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
        if (!media.isConnected || !media.paused || rules.get(media)?.() === false) continue
        media.play().catch((error: unknown) => {
          if (!(error instanceof DOMException && HARMLESS.has(error.name))) throw error
        })
      }
    },
  }
}
