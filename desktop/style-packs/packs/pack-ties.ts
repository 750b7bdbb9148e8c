import { z } from 'zod'
import type { OwnSharedPack } from '../../../shared/bridge/style-packs.ts'
import { createJsonFile } from '../../files/json-file.ts'

/** Which template on this computer each of those is that the player has on the service. */
export interface PackTies {
  /** By the service's ids. */
  readonly localIds: Readonly<Record<string, string>>
  /** Stays true when the template is deleted here: a new one of its name is another one. */
  isTied(id: string): boolean
  /** Fails when it cannot be kept. */
  tie(packId: string, id: string): Promise<void>
  /** Ties those by their ids that nothing else ties. */
  tieByIds(packs: readonly OwnSharedPack[]): Promise<void>
}

const ties = z.record(z.string(), z.string())

export function createPackTies({ path }: { path: string }): PackTies {
  const file = createJsonFile<z.infer<typeof ties>>({
    path,
    parse: (stored) => ties.catch({}).parse(stored),
    empty: () => ({}),
    warn: (message, error) => console.warn(`[stylepacks] ${message}`, error),
  })

  async function add(more: Readonly<Record<string, string>>) {
    if (Object.keys(more).length === 0) return
    if (!(await file.update((now) => ({ ...now, ...more })))) throw new Error('ties to the service could not be kept')
  }

  return {
    get localIds() {
      return file.current
    },
    isTied: (id) => Object.values(file.current).includes(id),
    tie: (packId, id) => add(file.current[packId] === id ? {} : { [packId]: id }),
    async tieByIds(packs) {
      const known = file.current
      const taken = new Set(packs.map(({ packId }) => known[packId]))
      const more: Record<string, string> = {}
      for (const { packId, sourcePackId } of packs) {
        if (packId in known || taken.has(sourcePackId)) continue
        more[packId] = sourcePackId
        taken.add(sourcePackId)
      }
      await add(more)
    },
  }
}
