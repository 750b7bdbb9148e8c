import { messageOf } from '../../../shared/message-of.ts'
import { openDiscordConnection, type DiscordActivity, type DiscordConnection } from './connection.ts'

const RETRY_MS = 30_000
const MAX_DETAILS = 128

export interface DiscordPresence {
  /** The game being played, or null after it; the time since the start goes on when only the game's name changes. */
  setSession(session: { game?: string | undefined } | null): void
  /** To be called when a setting changes or the recorder arms; costs nothing when there is no news. */
  refresh(): void
  stop(): void
}

interface DiscordPresenceOptions {
  /** Empty switches the presence off. */
  applicationId: string
  logoUrl: string
  siteUrl: string
  isEnabled: () => boolean
  now?: () => number
  openConnection?: (options: { applicationId: string }) => Promise<DiscordConnection>
}

/** Shows on the player's Discord profile what is being clipped. Discord missing or refusing is never shown to them. */
export function createDiscordPresence({
  applicationId,
  logoUrl,
  siteUrl,
  isEnabled,
  now = Date.now,
  openConnection = openDiscordConnection,
}: DiscordPresenceOptions): DiscordPresence {
  let session: { game: string | undefined; startedAt: number } | undefined
  let connection: DiscordConnection | undefined
  let shown: string | undefined
  let retry: NodeJS.Timeout | undefined
  let stopped = false
  let failing = false
  let updating = false
  let updateAgain = false

  function wantedActivity(): DiscordActivity | undefined {
    if (stopped || !applicationId || !session || !isEnabled()) return undefined
    return {
      type: 0,
      details: describe(session.game),
      timestamps: { start: session.startedAt },
      assets: { large_image: logoUrl, large_text: 'Kestova' },
      buttons: [{ label: 'Get Kestova', url: siteUrl }],
      instance: false,
    }
  }

  function clearRetry() {
    clearTimeout(retry)
    retry = undefined
  }

  function retryLater() {
    if (stopped || retry) return
    retry = setTimeout(() => {
      retry = undefined
      refresh()
    }, RETRY_MS)
    retry.unref()
  }

  async function withdraw() {
    clearRetry()
    const open = connection
    connection = undefined
    await open?.setActivity().catch(() => {}) // it goes away with the connection
    open?.close()
  }

  async function connect() {
    try {
      const opened = await openConnection({ applicationId })
      failing = false
      connection = opened
      shown = undefined
      opened.onClose(() => {
        if (connection !== opened) return
        connection = undefined
        retryLater()
      })
      console.log('[discord-presence] connected to Discord')
    } catch (error) {
      if (!failing)
        console.log(`[discord-presence] Discord is unavailable, trying every 30 s while in game: ${messageOf(error)}`)
      failing = true
      retryLater()
    }
  }

  async function update() {
    if (!wantedActivity()) return withdraw()
    if (!connection && !retry) await connect()
    const activity = wantedActivity()
    const text = JSON.stringify(activity)
    if (!connection || !activity || text === shown) return
    try {
      await connection.setActivity(activity)
      shown = text
    } catch (error) {
      console.warn(`[discord-presence] Discord refused the presence: ${messageOf(error)}`)
      connection?.close()
      retryLater()
    }
  }

  /** Sends one update at a time, and one more if something has changed meanwhile. */
  async function runUpdates() {
    updating = true
    do {
      updateAgain = false
      await update().catch((error: unknown) => console.warn('[discord-presence] presence update failed', error))
    } while (updateAgain)
    updating = false
  }

  function refresh() {
    if (updating) updateAgain = true
    else void runUpdates()
  }

  return {
    setSession(next) {
      session = next ? { game: next.game, startedAt: session?.startedAt ?? now() } : undefined
      refresh()
    },
    refresh,
    stop() {
      stopped = true
      refresh()
    },
  }
}

function describe(game: string | undefined) {
  const characters = [...(game?.trim() ? `Clipping ${game.trim()}` : 'Clipping')]
  return characters.length > MAX_DETAILS ? `${characters.slice(0, MAX_DETAILS - 1).join('')}…` : characters.join('')
}
