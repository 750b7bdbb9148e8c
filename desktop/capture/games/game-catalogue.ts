import { win32 } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { z } from 'zod'
import { fullNameOf } from './game-names.ts'
import { steamAppIdFor, steamInstallOf } from './steam-library.ts'

const LOOKUP_TIMEOUT_MS = 4_000
const UPLOAD_TIMEOUT_MS = 20_000
const BUSY_PAUSE_MS = 1_100
const TOO_MANY = 429
/** The caller may succeed later: not signed in, too slow, too many at once. */
const PASSING_REFUSALS = new Set([401, 408, TOO_MANY])

export interface CatalogueGame {
  externalGameId: string
  name: string
}

/** What the service knows about games. A look-up that fails answers as if nothing were known, and is asked again. */
export interface GameCatalogue {
  /** The game's name as the catalogue writes it, else the name as it was. */
  resolveGameName(name: string): Promise<string>
  lookupGameByName(name: string): Promise<CatalogueGame | undefined>
  /** The game of a program that Steam installed. */
  steamCatalogEntry(path: string): Promise<Partial<CatalogueGame> | undefined>
  /** Whether the catalogue lacks an icon for the game. Throws when it cannot tell. */
  lookupUnmatchedIcons(name: string): Promise<'has-icon' | 'pending' | 'none'>
  /** What became of the offered icon; undefined when it may be offered again. */
  uploadProcessIcon(gameName: string, executable: string, png: Uint8Array): Promise<string | undefined>
}

const text = z
  .string()
  .transform((value) => value.trim() || undefined)
  .optional()
  .catch(undefined)
const entry = z.object({
  name: text,
  externalGameId: text,
  iconUrl: text,
  iconPending: z.boolean().optional().catch(undefined),
})
const batchAnswer = z.record(z.string(), entry.nullable().catch(null))
const uploadAnswer = z.object({ outcome: z.string() })

async function entryOf(response: Response, name: string) {
  if (!response.ok) throw new Error(`catalog lookup answered ${response.status}`)
  const answer = batchAnswer.parse(await response.json())
  return Object.hasOwn(answer, name) ? (answer[name] ?? undefined) : undefined
}

export function createGameCatalogue({
  serviceUrl,
  accessToken,
}: {
  serviceUrl: string
  accessToken: () => string | undefined
}): GameCatalogue {
  const names = new Map<string, string>()
  const games = new Map<string, CatalogueGame | undefined>()
  const appIds = new Map<string, string | undefined>()
  const steamGames = new Map<string, Partial<CatalogueGame> | undefined>()

  const ask = (path: string, request: RequestInit = {}) =>
    fetch(`${serviceUrl}/api/games/${path}`, { signal: AbortSignal.timeout(LOOKUP_TIMEOUT_MS), ...request })

  const askForName = (name: string, query = '') =>
    ask(`external/search/batch${query}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify([name]),
    })

  async function appIdOf(path: string) {
    if (appIds.has(path)) return appIds.get(path)
    const appId = await steamAppIdFor(path)
    // Steam writes a game's manifest only while it installs it.
    if (appId || !steamInstallOf(path)) appIds.set(path, appId)
    return appId
  }

  return {
    async resolveGameName(given) {
      const name = given.trim()
      if (!name || name === 'Desktop') return given
      const known = names.get(name)
      if (known) return known
      const fullName = fullNameOf(name)
      try {
        const resolved = (await entryOf(await askForName(fullName), fullName))?.name ?? fullName
        names.set(name, resolved)
        return resolved
      } catch {
        return fullName
      }
    },

    async lookupGameByName(given) {
      const name = fullNameOf(given.trim())
      if (!name) return undefined
      if (games.has(name)) return games.get(name)
      try {
        const found = await entryOf(await askForName(name), name)
        const game =
          found?.externalGameId && found.name ? { externalGameId: found.externalGameId, name: found.name } : undefined
        games.set(name, game)
        return game
      } catch {
        return undefined
      }
    },

    async steamCatalogEntry(path) {
      const appId = await appIdOf(path)
      if (!appId) return undefined
      if (steamGames.has(appId)) return steamGames.get(appId)
      try {
        const response = await ask(`external/steam/${appId}`)
        if (!response.ok && response.status !== 404) return undefined
        const found = response.ok ? entry.parse(await response.json()) : undefined
        const game = found?.name
          ? { name: found.name, ...(found.externalGameId && { externalGameId: found.externalGameId }) }
          : undefined
        steamGames.set(appId, game)
        return game
      } catch {
        return undefined
      }
    },

    async lookupUnmatchedIcons(name) {
      const query = '?unmatchedIcons=true'
      let response = await askForName(name, query)
      if (response.status === TOO_MANY) {
        await delay(BUSY_PAUSE_MS)
        response = await askForName(name, query)
      }
      const found = await entryOf(response, name)
      if (found?.iconUrl) return 'has-icon'
      return found?.iconPending ? 'pending' : 'none'
    },

    async uploadProcessIcon(gameName, executable, png) {
      const token = accessToken()
      if (!token) return undefined
      const body = new FormData()
      body.set('file', new Blob([Uint8Array.from(png)], { type: 'image/png' }), 'icon.png')
      body.set('gameName', gameName)
      body.set('executable', win32.basename(executable)) // the folders would tell who the player is
      const response = await ask('process-icons', {
        method: 'POST',
        headers: { authorization: `Bearer ${token}` },
        body,
        signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS),
      }).catch(() => undefined)
      if (response?.ok)
        return uploadAnswer.safeParse(await response.json().catch(() => undefined)).data?.outcome ?? 'ACCEPTED'
      const isRefused = response && response.status >= 400 && response.status < 500
      return isRefused && !PASSING_REFUSALS.has(response.status) ? 'REFUSED' : undefined
    },
  }
}
