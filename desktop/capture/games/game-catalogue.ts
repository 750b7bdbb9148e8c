import { win32 } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { z } from 'zod'
import type { ServiceApi } from '../../service/service-api.ts'
import { fullNameOf } from './game-names.ts'
import { steamAppIdFor, steamInstallOf } from './steam-library.ts'

const LOOKUP_TIMEOUT_MS = 4_000
const UPLOAD_TIMEOUT_MS = 20_000
const BUSY_PAUSE_MS = 1_100
const TOO_MANY = 429
/** Refusals after which the same question may succeed later: not signed in, too slow, too many at once. */
const PASSING_REFUSALS = new Set([401, 408, TOO_MANY])

interface CatalogueGame {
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
const namedGame = z.object({ name: text, externalGameId: text })
const entry = namedGame.extend({ iconUrl: text, iconPending: z.boolean().optional().catch(undefined) })
const entries = z.record(z.string(), entry.nullable().catch(null))
const offer = z.object({ outcome: z.string() }).catch({ outcome: 'ACCEPTED' })

const entryOf = (found: z.infer<typeof entries>, name: string) =>
  Object.hasOwn(found, name) ? (found[name] ?? undefined) : undefined

export function createGameCatalogue(service: Pick<ServiceApi, 'call'>): GameCatalogue {
  const names = new Map<string, string>()
  const games = new Map<string, CatalogueGame | undefined>()
  const appIds = new Map<string, string | undefined>()
  const steamGames = new Map<string, Partial<CatalogueGame> | undefined>()

  const lookup = { asGuest: true, timeoutMs: LOOKUP_TIMEOUT_MS }
  const askForName = (name: string, query: { unmatchedIcons?: true } = {}) =>
    service.call('POST /api/games/external/search/batch', { body: [name], query }, { ...lookup, answer: entries })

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
      const answer = await askForName(fullName)
      if (!answer.ok) return fullName
      const resolved = entryOf(answer.body, fullName)?.name ?? fullName
      names.set(name, resolved)
      return resolved
    },

    async lookupGameByName(given) {
      const name = fullNameOf(given.trim())
      if (!name) return undefined
      if (games.has(name)) return games.get(name)
      const answer = await askForName(name)
      if (!answer.ok) return undefined
      const found = entryOf(answer.body, name)
      const game =
        found?.externalGameId && found.name ? { externalGameId: found.externalGameId, name: found.name } : undefined
      games.set(name, game)
      return game
    },

    async steamCatalogEntry(path) {
      const appId = await appIdOf(path)
      if (!appId) return undefined
      if (steamGames.has(appId)) return steamGames.get(appId)
      const answer = await service.call(
        'GET /api/games/external/steam/:appId',
        { appId },
        { ...lookup, answer: namedGame },
      )
      if (!answer.ok && answer.status !== 404) return undefined
      const { name, externalGameId } = answer.ok ? answer.body : {}
      const game = name ? { name, ...(externalGameId && { externalGameId }) } : undefined
      steamGames.set(appId, game)
      return game
    },

    async lookupUnmatchedIcons(name) {
      const query = { unmatchedIcons: true } as const
      let answer = await askForName(name, query)
      if (answer.status === TOO_MANY) {
        await delay(BUSY_PAUSE_MS)
        answer = await askForName(name, query)
      }
      if (!answer.ok) throw new Error(`catalog lookup answered ${answer.status || answer.message}`)
      const found = entryOf(answer.body, name)
      if (found?.iconUrl) return 'has-icon'
      return found?.iconPending ? 'pending' : 'none'
    },

    async uploadProcessIcon(gameName, executable, png) {
      const form = {
        file: { name: 'icon.png', contentType: 'image/png', bytes: png },
        gameName,
        executable: win32.basename(executable), // the folders would tell who the player is
      }
      const answer = await service.call(
        'POST /api/games/process-icons',
        { form },
        { timeoutMs: UPLOAD_TIMEOUT_MS, answer: offer },
      )
      if (answer.ok) return answer.body.outcome
      const isRefused = answer.status >= 400 && answer.status < 500
      return isRefused && !PASSING_REFUSALS.has(answer.status) ? 'REFUSED' : undefined
    },
  }
}
