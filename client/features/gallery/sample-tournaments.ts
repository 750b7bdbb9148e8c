/*
 * Plays a tournament service whose data lives in memory. Each call of `createSampleTournaments`
 * builds its own list, which `read`, `save` and `remove` share through `stored`. Changes replace
 * that list, so the next `read` shows them, and a reload of the page forgets them. Only `read`
 * waits before it does its work.
 */
import { promiseTimeout } from '@vueuse/core'
import type { Page, ReadResult } from '../../core/service/page.ts'

export interface Tournament {
  readonly id: string
  readonly name: string
  readonly host: string
  readonly state: 'open' | 'running' | 'over'
  readonly players: number
  readonly beginsAt: string
}

const CUPS = [
  'Donnerstagspokal',
  'Nachtschicht-Liga',
  'Rheinland-Meisterschaft im Zweierteam',
  'Kellerkinder-Cup',
  '第十二回 全国高校対抗 深夜の三本勝負チャンピオンシップ 秋季大会',
  'Geschwindigkeitsbegrenzungsaufhebungsrennen',
  'Hollow Reach Open',
  'Wer verliert, spült ab',
]
const HOSTS = [
  'okto_9',
  'Tamsin',
  '夜更かしゲーム同好会',
  'Brandt',
  'juno.exe',
  'Spielegemeinschaft Oberhausen-Sterkrade e. V.',
  'marrow',
]
const STATES = ['open', 'running', 'over'] as const
const COUNT = 10_000
const HOUR_MS = 3_600_000
const ANSWER_MS = 250

/**
 * Goes round the list again and again, so any index from 0 up fits. The list must not be empty.
 */
const pick = <Each>(list: readonly Each[], index: number) => list[index % list.length] as Each

/** A fake service with ten thousand tournaments, which takes a moment to answer. */
export function createSampleTournaments() {
  // Index 9 becomes `Nachtschicht-Liga 2`, as 9 % 8 is 1 and the second round of names has begun.
  // The state changes every three entries, and each tournament begins seven hours before the
  // previous one.
  let stored = Array.from({ length: COUNT }, (_, index): Tournament => ({
    id: String(index),
    name: `${pick(CUPS, index)} ${Math.floor(index / CUPS.length) + 1}`,
    host: pick(HOSTS, index),
    state: pick(STATES, Math.floor(index / 3)),
    players: (index * 37) % 1200,
    beginsAt: new Date(Date.now() - index * 7 * HOUR_MS).toISOString(),
  }))

  return {
    async read(page: number, size: number, search: string, state: string): Promise<ReadResult<Page<Tournament>>> {
      await promiseTimeout(ANSWER_MS)
      const words = search.toLowerCase()
      // Pages are cut from the filtered list and count from 0: page 2 with a size of 50 holds the
      // matches 100 to 149.
      const found = stored.filter((each) => each.name.toLowerCase().includes(words) && (!state || each.state === state))
      return {
        status: 'ok',
        data: {
          content: found.slice(page * size, (page + 1) * size),
          page: { number: page, totalPages: Math.ceil(found.length / size), totalElements: found.length },
        },
      }
    },
    save(id: string, changes: Pick<Tournament, 'name' | 'host'>) {
      const known = stored.find((each) => each.id === id)
      // An unknown id is not kept: the new entry gets a random one and goes to the top, while a
      // known entry keeps its place.
      const saved: Tournament = {
        ...(known ?? { id: crypto.randomUUID(), state: 'open', players: 0, beginsAt: new Date().toISOString() }),
        ...changes,
      }
      stored = known ? stored.map((each) => (each === known ? saved : each)) : [saved, ...stored]
    },
    remove(ids: readonly string[]) {
      stored = stored.filter(({ id }) => !ids.includes(id))
    },
  }
}
