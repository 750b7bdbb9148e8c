// Embeds a YouTube video for pages without a web address, and passes messages between them and the video player.

const PLAYER_ORIGIN = 'https://www.youtube-nocookie.com'

const query = new URLSearchParams(location.search)
const video = query.get('v') ?? ''
/**
 * Takes only "0" or "1" from the query: controls=yes gives the standard "1".
 */
const flag = (name, standard) => (['0', '1'].includes(query.get(name)) ? query.get(name) : standard)

// The ID becomes part of the frame's path, so slashes, question marks and a missing ID lead to the
// error text.
if (/^[\w-]+$/.test(video)) showPlayer()
else document.getElementById('error').hidden = false

function showPlayer() {
  const autoplay = flag('autoplay', '0')
  // The player repeats a single video only if it is also given as the playlist.
  const options = new URLSearchParams({
    origin: location.origin,
    enablejsapi: '1',
    playsinline: '1',
    rel: '0',
    modestbranding: '1',
    autoplay,
    mute: flag('mute', '0'),
    controls: flag('controls', '1'),
    ...(flag('loop', '0') === '1' && { loop: '1', playlist: video }),
  })
  const frame = document.createElement('iframe')
  frame.allow = 'accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; picture-in-picture; web-share'
  frame.allowFullscreen = true
  frame.referrerPolicy = 'strict-origin-when-cross-origin'
  frame.src = `${PLAYER_ORIGIN}/embed/${video}?${options}`

  // Holds the parent's messages until the frame has loaded. Undefined means that they go straight
  // through.
  let waiting = []
  // Cleared at the first onReady, so a later one doesn't start the video again.
  let mustStart = autoplay === '1'
  const tell = (message) => frame.contentWindow.postMessage(message, PLAYER_ORIGIN)

  addEventListener('message', ({ source, data }) => {
    if (source === frame.contentWindow) {
      parent.postMessage(data, '*')
      if (mustStart && eventOf(data) === 'onReady') {
        mustStart = false
        tell(JSON.stringify({ event: 'command', func: 'playVideo', args: [] }))
      }
    } else if (source === parent) {
      if (waiting) waiting.push(data)
      else tell(data)
    }
  })
  frame.addEventListener('load', () => {
    for (const message of waiting ?? []) tell(message)
    waiting = undefined
  })
  // Comes last, so that both listeners are in place before the frame starts to load.
  document.body.append(frame)
}

/**
 * Messages may be JSON text or objects; text that can't be parsed counts as no event.
 */
function eventOf(data) {
  try {
    return (typeof data === 'string' ? JSON.parse(data) : data)?.event
  } catch {
    return undefined
  }
}
