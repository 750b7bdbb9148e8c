/*
 * Checks the functions that group, filter and sort the library, without a page or a service. The
 * tests build small items with clipWith, giving only the fields that matter to the case. Results
 * are mostly compared as ids joined by spaces, so one string checks both which items are left and
 * their order.
 */
import { expect, test } from 'vitest'
import { ALL, filterSource, type SortKey } from '../../../domain/library/list/filters.ts'
import { groupByRecency } from '../../../domain/library/list/recency-groups.ts'
import { clipWith } from '../test-items.ts'
import { filterLibrary, groupGames, sortLibrary } from './library-view.ts'

const everything = { game: ALL, experience: ALL, search: '' }
const idsOf = (items: readonly { id: string }[]) => items.map(({ id }) => id).join(' ')

test('all spellings of a game count as one game, with its most common name', () => {
  // Three spellings share one key here: "Valorant" twice, "VALORANT" once and "valorant " once,
  // which makes 4. "Valorant" becomes the label because it has two clips against one each.
  const clips = ['Apex Legends', 'VALORANT', 'Valorant', 'valorant ', 'Valorant'].map((game) => clipWith({ game }))
  const games = groupGames(clips)
  expect(games.map(({ label, count }) => [label, count])).toEqual([
    ['Valorant', 4],
    ['Apex Legends', 1],
  ])
  // The filter takes the group's key, not its label, so it must find all the spellings again.
  expect(filterLibrary(clips, { ...everything, game: games[0]?.key ?? '' })).toHaveLength(4)
})

// Upper case and outer spaces in the search don't matter. Both clips are in a folder called
// "clips", one path with backslashes and one with slashes, and neither may be found by it.
test.each([
  ['its title', 'BELL', 'bell'],
  ['its file’s name, though it has a title', 'kestova-clip-17', 'bell'],
  ['its game', ' dust ', 'market'],
  ['nothing in its folder’s name', 'clips', ''],
])('a search finds a clip by %s', (_, search, found) => {
  const clips = [
    clipWith({ id: 'bell', title: 'The bell at sunset', filePath: 'C:\\clips\\kestova-clip-17.mp4' }),
    clipWith({ id: 'market', game: 'Dust Quorum', title: 'Untitled', filePath: '/clips/a.mp4' }),
  ]
  expect(idsOf(filterLibrary(clips, { ...everything, search }))).toBe(found)
})

// "render" was captured on the same day as "old", but its renderedAt makes it the newest. By game,
// "beta" comes between "Alpha" and "Zed", which a comparison by character codes would not give.
test.each<[SortKey, string]>([
  ['newest', 'pinned render short old'],
  ['oldest', 'pinned old short render'],
  ['game', 'pinned short render old'],
  ['size', 'pinned old render short'],
  ['duration', 'pinned old short render'],
])('sorted by %s, pinned clips come first', (sort, order) => {
  const items = [
    clipWith({ id: 'old', capturedAt: '2026-01-01', game: 'Zed', fileSize: 9000, durationSec: 90 }),
    clipWith({ id: 'render', capturedAt: '2026-01-01', renderedAt: '2026-04-01', game: 'beta' }),
    clipWith({ id: 'short', capturedAt: '2026-03-01', game: 'Alpha', fileSize: 10, durationSec: 3 }),
    clipWith({ id: 'pinned', capturedAt: '2025-01-01' }),
  ]
  expect(idsOf(sortLibrary(items, sort, ({ id }) => id === 'pinned'))).toBe(order)
})

// The input is in the order clip, Obby, Bee, so an order that ignored experiences could not pass
// by chance.
test('within a game, experiences are sorted by name and come before other clips', () => {
  const made = ['Obby', 'Bee'].map((name) =>
    clipWith({ id: name, ugc: { platform: 'ROBLOX', platformExperienceId: name, name } }),
  )
  expect(idsOf(sortLibrary([clipWith(), ...made], 'game', () => false))).toBe('Bee Obby clip')
})

// "sent" has the same fields as "own" apart from its id, so only the callback tells them apart.
test('a clip sent by a friend counts as neither recorded nor imported', () => {
  const items = [clipWith({ id: 'own' }), clipWith({ id: 'medal', sourceId: 'medal' }), clipWith({ id: 'sent' })]
  const shownFor = (source: 'kestova' | 'imported' | 'shared') =>
    idsOf(filterSource(items, source, ({ id }) => id === 'sent'))
  expect([shownFor('kestova'), shownFor('imported'), shownFor('shared')]).toEqual(['own', 'medal', 'sent'])
})

test('items are grouped by how long ago they were captured', () => {
  // Months count from 0, so this is half past midnight on 20 May. 19 May at 23:00 is 90 minutes
  // earlier but no longer today. 14 May still belongs to the week, and 13 May at 23:00 falls into
  // its month. The invalid time is grouped as time 0, whose local month depends on the time zone,
  // so the expected key is computed.
  const now = new Date(2026, 4, 20, 0, 30)
  const times = [new Date(2026, 4, 20), new Date(2026, 4, 19, 23), new Date(2026, 4, 14), new Date(2026, 4, 13, 23)]
  const groups = groupByRecency([...times, new Date(Number.NaN)], (time) => time.getTime(), now)
  expect(groups.map(({ key, items }) => [key, items.length])).toEqual([
    ['today', 1],
    ['thisWeek', 2],
    ['month-2026-4', 1],
    [`month-${new Date(0).getFullYear()}-${new Date(0).getMonth()}`, 1],
  ])
})
