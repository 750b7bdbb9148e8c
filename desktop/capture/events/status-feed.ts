/*
 * Keeps a table of each game's published event status and turns one entry into the reasons why
 * events may not come. Callers refresh first and then look up by id; the lookup itself never
 * loads. A good list replaces the whole table, while a failure leaves it alone and only sets an
 * earlier time for the next try. gepSupportStatus holds no state and judges just what it is given.
 */
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import type { EventsPause, PauseReason } from '../../../shared/game-events/triggers.ts'
import { isNewerVersion } from '../../../shared/version.ts'

const FRESH_MS = 600_000
const RETRY_MS = 120_000
const FETCH_TIMEOUT_MS = 5_000
const RED = 3

/**
 * Only the id is required. The other fields are unknown, so that an odd type in one of them
 * doesn't cost the whole row.
 */
const entrySchema = z.object({
  game_id: z.union([z.number(), z.string().min(1)]).transform(String),
  state: z.unknown().optional(),
  disabled: z.unknown().optional(),
  disabled_electron: z.unknown().optional(),
  min_gep_version_electron: z.unknown().optional(),
})

type GepStatusEntry = Partial<z.output<typeof entrySchema>>

/** What the platform publishes about each game's events: whether they work at the moment. */
export interface GepStatusFeed {
  /** Never rejects; a failure keeps what was known. */
  refresh(): Promise<void>
  entryFor(owGameId: string): GepStatusEntry | undefined
}

/** Undefined when the platform answers with a failure. */
export async function fetchGepStatusIndex(address: string): Promise<unknown> {
  // Running out of time rejects, as does a body that isn't JSON; the caller has to catch both.
  const response = await fetch(address, { signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) })
  return response.ok ? response.json() : undefined
}

export function createGepStatusFeed({
  fetchIndex,
  now = Date.now,
}: {
  fetchIndex: () => Promise<unknown>
  now?: () => number
}): GepStatusFeed {
  let entries: ReadonlyMap<string, GepStatusEntry> = new Map()
  // Lets the first refresh load whatever the clock says, even at time 0.
  let restUntil = -Infinity
  let loading: Promise<void> | undefined

  async function load() {
    try {
      const index = await fetchIndex()
      if (!Array.isArray(index)) {
        restUntil = now() + RETRY_MS
        return
      }
      // A row that fails the schema has no data and is left out; the rest of the list still
      // counts.
      const rows = index.flatMap((row) => entrySchema.safeParse(row).data ?? [])
      entries = new Map(rows.map((row) => [row.game_id, row]))
      restUntil = now() + FRESH_MS
    } catch (error) {
      restUntil = now() + RETRY_MS
      console.warn('[gep] could not read Overwolf’s event status', error)
    }
  }

  return {
    async refresh() {
      if (!loading && now() < restUntil) return
      // Calls during a load wait for the same promise. It is cleared at the end, or no later
      // refresh could load again.
      loading ??= load().finally(() => (loading = undefined))
      await loading
    },
    entryFor: (owGameId) => entries.get(owGameId),
  }
}

/** Why a game's events do not come at the moment; undefined when all is well. */
export function gepSupportStatus(
  owGameId: string,
  entry: GepStatusEntry | undefined,
  { gepVersion, supported }: { gepVersion?: string | undefined; supported?: ReadonlySet<string> | undefined },
): EventsPause | undefined {
  const minimum = entry?.min_gep_version_electron
  const minGepVersion =
    typeof minimum === 'string' && gepVersion !== undefined && isNewerVersion(minimum, gepVersion) ? minimum : undefined
  const reasons: PauseReason[] = []
  if (entry?.state === RED) reasons.push('red')
  if (entry?.disabled === true || entry?.disabled_electron === true) reasons.push('disabled')
  if (minGepVersion) reasons.push('gep-too-old')
  // Without a list of supported games this isn't judged; an empty list means that none is
  // supported.
  if (supported && !supported.has(owGameId)) reasons.push('not-supported')
  return reasons.length > 0 ? defined({ reasons, minGepVersion }) : undefined
}
