import { hasShortId, modernize, type StoredRow } from './earlier-forms.ts'
import type { Table, TableOptions } from './table.ts'

export interface OpenTable extends TableOptions<StoredRow> {
  table: Table<StoredRow>
}

/** Fields with a player to whom the record belongs. */
const OWNER = /^(user|owner|author|follower|followed|blocker|blocked|host|visitor|visited|reporter)Id$/

/** What players change in samples: they react to all of them, and edit those of the player as whom they play. */
const changedByPlayers: Readonly<Record<string, readonly string[]>> = {
  posts: ['title', 'caption', 'reactions', 'reposts', 'hiddenBy'],
  comments: ['likerIds'],
  playlists: ['title', 'description', 'isPrivate', 'locked', 'cover', 'items', 'likerIds'],
  reviews: ['rating', 'comment'],
  players: ['bio', 'pronouns', 'picture', 'banner', 'favoriteGame', 'settings', 'integrations'],
  profiles: ['links', 'headers', 'theme', 'widgets', 'sharedBlocks'],
  'cloud-clips': ['title', 'pinned', 'postId', 'shareToken'],
  'style-packs': ['saves'],
  notifications: ['readAt', 'dismissedAt'],
}

/** Brings the records of earlier versions of the service into its tables, each once. */
export function createEarlierRecords(tables: ReadonlyMap<string, OpenTable>) {
  const players = tables.get('players')
  /** Players come first, because other records are only added together with their owner. */
  const inOrder = [...tables.values()].toSorted((a, b) => Number(b === players) - Number(a === players))
  /**
   * Earlier updates took players' accounts away, so they signed up again: the ids of players and accounts before, and
   * those of today.
   */
  const newIds = new Map<string, string>()

  function withNewIds(row: StoredRow): StoredRow {
    if (newIds.size === 0) return row
    return JSON.parse(JSON.stringify(row).replaceAll(/(?<=")[\w|-]+(?=")/g, (text) => newIds.get(text) ?? text))
  }

  const hasOwner = (row: StoredRow) =>
    Object.entries(row).every(([field, id]) => !players || !OWNER.test(field) || !id || players.table.get(String(id)))

  function add({ table, name, idOf, samples, usual }: OpenTable, earlier: readonly StoredRow[]) {
    const sampleWith = new Map(samples.map((row) => [idOf(row), row]))
    const isPlayer = name === 'players'
    const missing: StoredRow[] = []
    for (const row of earlier.map(withNewIds)) {
      const id = idOf(row)
      const present = table.get(id)
      const namesake = isPlayer && table.find(({ displayName }) => displayName === row['displayName'])
      if (present) table.put(withEarlierChanges(name, present, row, sampleWith.get(id)))
      else if (namesake && !sampleWith.has(idOf(namesake))) {
        newIds.set(id, idOf(namesake))
        newIds.set(String(row['accountId']), String(namesake['accountId']))
      }
      // A sample that is missing was removed by a player.
      else if (!sampleWith.has(id) && (isPlayer || hasOwner(row))) missing.push({ ...usual, ...row })
    }
    if (missing.length > 0) table.reset([...missing, ...table.all()])
  }

  return {
    /** Adds records before those that are there. `read` returns the earlier ones of a table. */
    add(read: (name: string) => readonly StoredRow[]) {
      for (const open of inOrder) add(open, modernize(open.name, read(open.name)))
    },
    /**
     * An earlier version has left samples twice in the tables: with short ids, and with those of today. This adds the
     * changes in the first to the second. Remove the posts with short ids when all is written, as this looks for them.
     */
    joinSamples() {
      if (!tables.get('posts')?.table.find(hasShortId)) return
      for (const open of inOrder) {
        const rows = new Set(open.table.all())
        const modern = modernize(open.name, [...rows])
        open.table.reset([...modern, ...[...rows].filter(hasShortId)])
        add(
          open,
          modern.filter((row) => !rows.has(row)),
        )
      }
    },
  }
}

/** Adds what players had changed in a record before. What they have changed since stays. */
function withEarlierChanges(name: string, row: StoredRow, earlier: StoredRow, sample: StoredRow = {}): StoredRow {
  const fields = changedByPlayers[name] ?? []
  const merged = fields.map((field) => [field, merge(row[field], earlier[field], sample[field])])
  return { ...row, ...Object.fromEntries(merged.filter(([, value]) => value !== undefined)) }
}

function merge(now: unknown, earlier: unknown, sample: unknown): unknown {
  if (isRecord(now) && isRecord(earlier)) {
    const before = isRecord(sample) ? sample : {}
    // What the sample has and the record lacks was removed since.
    const keys = Object.keys(earlier).filter((key) => key in now || !(key in before))
    return { ...now, ...Object.fromEntries(keys.map((key) => [key, merge(now[key], earlier[key], before[key])])) }
  }
  if (isIdList(now) && isIdList(earlier)) {
    const before = isIdList(sample) ? sample : []
    return [...now, ...earlier.filter((id) => !now.includes(id) && !before.includes(id))]
  }
  return earlier !== undefined && withoutMadeUp(now) === withoutMadeUp(sample) ? earlier : now
}

/** Samples get new ids and times at each first start. */
const withoutMadeUp = (value: unknown) =>
  JSON.stringify(value)?.replaceAll(/[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}|\d{4}-\d\d-\d\dT[\d:.]+Z/g, '')

const isRecord = (value: unknown): value is StoredRow =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const isIdList = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string')
