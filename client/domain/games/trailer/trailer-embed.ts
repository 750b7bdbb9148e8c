import { useTimeoutFn } from '@vueuse/core'
import { isNative } from '../../../core/build.ts'
import { useConfig } from '../../../core/config.ts'

export type TrailerKind = 'YOUTUBE' | 'STEAM'

interface EmbedOptions {
  autoplay: boolean
  mute: boolean
  loop: boolean
  controls: boolean
}

const SHORT_LINK_HOST = 'youtu.be'
const PLAYER_HOST = 'youtube-nocookie.com'
const HOSTS = ['youtube.com', PLAYER_HOST]
const MOST_BUFFER_SECONDS = 30
const GRACE_MS = 3000

const isHost = (hostname: string, host: string) => hostname === host || hostname.endsWith(`.${host}`)

export function extractYoutubeId(url: string): string | null {
  if (!URL.canParse(url)) return null
  const { hostname, pathname, searchParams } = new URL(url)
  if (isHost(hostname, SHORT_LINK_HOST)) return pathname.split('/')[1] || null
  if (!HOSTS.some((host) => isHost(hostname, host))) return null
  return searchParams.get('v') || (/^\/embed\/([^/]+)/.exec(pathname)?.[1] ?? null)
}

/** A trailer that isn't on YouTube is a film of its store. */
export const trailerKind = (url: string): TrailerKind => (extractYoutubeId(url) ? 'YOUTUBE' : 'STEAM')

export const isHlsUrl = (url: string | null | undefined) => url?.split('?')[0]?.endsWith('.m3u8') ?? false

/**
 * YouTube's player only works in pages that send a referrer. The apps can't, so they frame a relay page of the web
 * site, which in turn frames the player and passes its messages on.
 */
export function buildYoutubeEmbedUrl(videoId: string, options: EmbedOptions): string {
  const flag = (name: keyof EmbedOptions) => (options[name] ? '1' : '0')
  if (isNative()) {
    const query = new URLSearchParams({ v: videoId })
    for (const name of ['autoplay', 'mute', 'loop', 'controls'] as const) query.set(name, flag(name))
    return `${useConfig().siteUrl}/youtube-embed.html?${query}`
  }
  const query = new URLSearchParams({
    autoplay: flag('autoplay'),
    mute: flag('mute'),
    controls: flag('controls'),
    playsinline: '1',
    rel: '0',
    enablejsapi: '1',
    origin: location.origin,
    ...(options.loop && { loop: '1', playlist: videoId }),
  })
  return `https://www.${PLAYER_HOST}/embed/${encodeURIComponent(videoId)}?${query}`
}

export interface HlsAttachment {
  cleanup(): void
}

const nothingToClean: HlsAttachment = { cleanup() {} }

/** Gives a film element its stream, with a player of our own where the browser has none. It doesn't start it. */
export const useHlsAttach = () => ({
  async attach(
    video: HTMLVideoElement,
    url: string,
    { onFatalError }: { onFatalError?: () => void } = {},
  ): Promise<HlsAttachment> {
    if (video.canPlayType('application/vnd.apple.mpegurl') !== 'probably') {
      const { default: Hls } = await import('hls.js')
      if (Hls.isSupported()) {
        const player = new Hls({ enableWorker: true, lowLatencyMode: false, maxMaxBufferLength: MOST_BUFFER_SECONDS })
        player.on(Hls.Events.ERROR, (_, { fatal }) => fatal && onFatalError?.())
        player.loadSource(url)
        player.attachMedia(video)
        return { cleanup: () => player.destroy() }
      }
    }
    video.src = url
    return nothingToClean
  },
})

interface GraceOptions {
  isActive: () => boolean
  isYoutube: () => boolean
  isPlaying: () => boolean
  onTimeout: () => void
  graceMs?: number
}

/** Notices a framed player that should have started by itself and hasn't, as happens in the apps. */
export function useYoutubeGrace({ isActive, isYoutube, isPlaying, onTimeout, graceMs = GRACE_MS }: GraceOptions) {
  const { start, stop } = useTimeoutFn(() => isPlaying() || onTimeout(), graceMs, { immediate: false })
  return {
    arm() {
      stop()
      if (isNative() && isActive() && isYoutube()) start()
    },
    clear: stop,
  }
}
