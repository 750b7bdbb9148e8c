/** The addresses of the video players that pages embed. */
const PLAYERS = [
  'https://www.youtube-nocookie.com',
  'https://www.youtube.com',
  'https://player.twitch.tv',
  'https://clips.twitch.tv',
]

/** The address of the chat beside a stream. */
const CHATS = 'https://www.twitch.tv/embed/'

/** Pictures, videos and sounds can come from any address, as games, platforms and players choose them. */
const ANYWHERE = '* data: blob:'

const policyOf = (directives: Readonly<Record<string, string>>) =>
  Object.entries(directives)
    .map(([name, sources]) => `${name} ${sources}`)
    .join('; ')

/** What a page may load, and who may embed it: only the client itself, which renews its sign-in in a hidden frame. */
export function pagePolicy(clientOrigins: readonly string[]): string {
  const own = ["'self'", ...clientOrigins]
  return policyOf({
    'default-src': "'self'",
    'script-src': "'self' 'wasm-unsafe-eval'",
    'worker-src': "'self' blob:",
    'style-src': "'self' 'unsafe-inline'",
    'img-src': ANYWHERE,
    'media-src': ANYWHERE,
    'font-src': ANYWHERE,
    'connect-src': ANYWHERE,
    'frame-src': [...own, ...PLAYERS, CHATS].join(' '),
    'object-src': "'none'",
    'base-uri': "'none'",
    'frame-ancestors': own.join(' '),
  })
}

/**
 * For the page that shows videos in the apps. It can't restrict who embeds it, because `frame-ancestors` doesn't accept
 * the schemes of the apps' addresses.
 */
export const RELAY_PAGE_POLICY = policyOf({
  'default-src': "'self'",
  'style-src': "'unsafe-inline'",
  'frame-src': PLAYERS.join(' '),
  'object-src': "'none'",
  'base-uri': "'none'",
})
