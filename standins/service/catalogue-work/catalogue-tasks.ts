/*
 * Runs named maintenance tasks over the whole game catalogue when staff start them. `start` looks
 * the task up, refuses it while its group is resting, records the new rest, and then does the work
 * in the same call. The tasks change marks on games or the grouping of listings under titles, and
 * some merely report a count. The caller gets no result back, as the line that a task returns goes
 * to the log.
 */
import type { Store } from '../data/store.ts'
import type { GameTitles } from '../game-titles/game-titles.ts'
import { chance } from '../data/sample-random.ts'
import { games } from '../games/catalogue.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { GameMarks } from './game-marks.ts'

interface Task {
  /** Does the work, and returns a line for the log. */
  work: () => string
  /** How long after its start the task can't be started again. */
  restMs?: number
  /** Only one task of a group runs at a time. */
  group?: string
}

interface CatalogueTasksOptions {
  store: Store
  gameMarks: GameMarks
  gameTitles: GameTitles
  now: () => number
}

const SECOND_MS = 1000
const USUAL_REST_MS = 20 * SECOND_MS
const FLAGS_REST_MS = 30 * SECOND_MS
const RESCAN_REST_MS = 300 * SECOND_MS

/** The share of the games without themes for which the other catalogue has some. */
const KNOWN_THEMES = 0.4

/**
 * The games are counted when the task runs, not when the table of tasks is built.
 */
const fetching = (source: string): Task => ({
  work: () => `${games.filter((game) => game.source === source).length} games looked through, none of them new`,
})

/** Tasks for the whole catalogue. Staff start them and read the results in the log. */
export function createCatalogueTasks({ store, gameMarks: marks, gameTitles: titles, now }: CatalogueTasksOptions) {
  // One row for each group, replaced at each start. `until` is in milliseconds on the same clock
  // as `now`.
  const resting = store.table<{ group: string; until: number }>('catalogue-tasks', ({ group }) => group)

  // The keys are the names that `start` accepts. A task without a group rests alone, under its own
  // name.
  const tasks: Readonly<Record<string, Task>> = {
    'rescan-steam-explicit': {
      restMs: RESCAN_REST_MS,
      work() {
        // Games that are flagged already or were removed are left out, so the log counts new flags
        // and a removed game isn't flagged again.
        const gone = new Set([...marks.gamesWith('flagged'), ...marks.gamesWith('removed')])
        const found = marks.gamesWith('explicit').filter((id) => !gone.has(id))
        marks.set('flagged', found)
        return `${found.length} games flagged`
      },
    },
    'clean-explicit-content': {
      restMs: FLAGS_REST_MS,
      work() {
        // The flagged games are read before their flags are cleared in the next line. The other
        // way round, there would be none left to mark as removed.
        marks.set('removed', marks.gamesWith('flagged'))
        return `${marks.clear('flagged')} games removed`
      },
    },
    'reevaluate-explicit-flags': {
      restMs: FLAGS_REST_MS,
      work() {
        const explicit = new Set(marks.gamesWith('explicit'))
        // Flagged, but not explicit. If a, b and c are flagged and a and c are explicit, just b
        // loses its flag.
        const wrong = marks.gamesWith('flagged').filter((id) => !explicit.has(id))
        return `${marks.clear('flagged', wrong)} flags cleared`
      },
    },
    'igdb-gap-fill': {
      work() {
        // The batch jobs for themes take their games from this same mark, so each game that is
        // found here is one fewer for them. The others keep waiting.
        const known = marks.gamesWith('theme_inference').filter((id) => chance('themes', id) < KNOWN_THEMES)
        return `${marks.clear('theme_inference', known)} games got their themes`
      },
    },
    'backfill-languages': { work: () => `${marks.clear('no-language')} games got their languages` },
    'enrich-igdb': { work: () => `${games.length} games compared, nothing new` },
    'ingest-external-popularity': { work: () => `${games.length} games scored` },
    'recompute-embeddings': { work: () => `${games.length} games embedded` },
    'sanitize-external-descriptions': { work: () => 'no description needed it' },
    'fetch-steam-games': fetching('STEAM'),
    'fetch-epic-games': fetching('EPIC'),
    'fetch-nintendo-games': fetching('NINTENDO'),
    'fetch-xbox-games': fetching('XBOX'),
    'fetch-playstation-games': fetching('PLAYSTATION'),
    'consolidate-game-titles': { group: 'titles', work: () => `${titles.consolidate()} titles joined` },
    'backfill-game-titles': {
      group: 'titles',
      work() {
        const { assigned, joined } = titles.assign()
        return `${assigned} listings got a title, ${joined} titles joined`
      },
    },
    // After this task, staff are told to start the one above.
    'renormalize-game-titles': {
      // Not in the "titles" group, so its rest doesn't hold up the task that staff start next.
      work() {
        const { strays, emptied } = titles.rekey()
        return `${strays} listings let go, ${emptied} empty titles removed`
      },
    },
  }

  return {
    start(name: string) {
      // `hasOwn` keeps names that each object inherits, such as "constructor", from passing as
      // tasks.
      const task = Object.hasOwn(tasks, name) && tasks[name]
      if (!task) throw notFound('task')
      // Here the defaults come in: the task's own name as its group, and a rest of 20 seconds.
      const { group = name, restMs = USUAL_REST_MS, work } = task
      // The rest is over at `until` itself: with a rest of 20 seconds, a start exactly 20 seconds
      // later is accepted.
      if ((resting.get(group)?.until ?? 0) > now()) throw new Refusal(409, 'RUNNING', 'It is running, or was just now')
      // Stored before the work begins, so the rest counts from the start and also holds if the
      // work throws.
      resting.put({ group, until: now() + restMs })
      console.info(`[service] ${name}: ${work()}`)
    },
  }
}
