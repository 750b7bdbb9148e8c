/*
 * Turns Medal's stored list of games into two lookups, by category id and by name, from which
 * clips get a proper game name and a cover. The reader tries the data folders in order and settles
 * on the first whose list can be parsed. It remembers one parsed catalogue, together with a stamp
 * of the file it came from.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { nameKeyOf } from '../../../../shared/game-title.ts'
import { isRecord } from '../../../../shared/is-record.ts'
import { firstOf, readJson } from './medal-store.ts'

interface CatalogueGame {
  name: string
  coverUrl?: string | undefined
}

/** Medal's own list of games, for their names and covers. */
export interface MedalCatalogue {
  byId(categoryId: string | undefined): CatalogueGame | undefined
  byName(name: string | undefined): CatalogueGame | undefined
}

const COVER_FIELDS = ['categoryThumbnail', 'coverPhoto', 'categoryBackground']

function parseCatalogue(stored: unknown): MedalCatalogue {
  const games = isRecord(stored) && Array.isArray(stored['games']) ? stored['games'].filter(isRecord) : []
  const byId = new Map<string, CatalogueGame>()
  const byName = new Map<string, CatalogueGame & { popularity: number }>()
  for (const game of games) {
    // Ids are stored as numbers or as texts; both become text keys, so 7 and "7" find the same
    // game.
    const id = game['categoryId'] ?? game['CategoryId']
    const name = firstOf.text(game, ['categoryName', 'alternativeName', 'name'])
    if ((typeof id !== 'string' && typeof id !== 'number') || !name) continue
    const coverUrl = firstOf.text(game, COVER_FIELDS)
    const popularity = firstOf.number(game, ['popularityScore', 'popularity']) ?? 0
    // Here a later game with the same id replaces the earlier one, and a cover is not required.
    // The lookup by name takes only games with a cover, the most popular of each name; starting
    // from -1 lets in a game of popularity 0.
    byId.set(String(id), { name, coverUrl })
    // Of equally popular games the first one stays.
    if (coverUrl && popularity > (byName.get(nameKeyOf(name))?.popularity ?? -1))
      byName.set(nameKeyOf(name), { name, coverUrl, popularity })
  }
  return {
    byId: (id) => (id === undefined ? undefined : byId.get(id)),
    byName: (name) => (name === undefined ? undefined : byName.get(nameKeyOf(name))),
  }
}

/** Reads the catalogue again only when its file has changed. */
export function createMedalCatalogueReader(): (dataFolders: readonly string[]) => Promise<MedalCatalogue> {
  let known: { stamp: string; catalogue: MedalCatalogue } | undefined

  return async (dataFolders) => {
    for (const folder of dataFolders) {
      const path = join(folder, 'game.json')
      const stats = await stat(path).catch(() => undefined)
      if (!stats) continue
      // Taken before the file is read: if it changes in between, the stamp is already out of date
      // and the next call reads again.
      const stamp = `${path}:${stats.size}:${stats.mtimeMs}`
      if (known?.stamp === stamp) return known.catalogue
      const stored = await readJson(path)
      // An unreadable file leaves the remembered catalogue and its stamp alone, so it is tried
      // again on the next call.
      if (stored === undefined) continue
      known = { stamp, catalogue: parseCatalogue(stored) }
      return known.catalogue
    }
    return parseCatalogue(undefined)
  }
}
