/*
 * Checks when the disk budget lets a clip in, which held clip has to go for it, and when none may
 * go. The start helper builds a budget for two clips whose session and touched clips the tests
 * change midway, while removals are only noted by name.
 */
import { expect, test } from 'vitest'
import { createDiskBudget, type HeldClip } from './disk-budget.ts'

const clip = (basename: string, score: number, capturedAtMs = 0): HeldClip => ({
  basename,
  path: `/clips/${basename}`,
  score,
  capturedAtMs,
})

function start({ allowed = 2, free = (2 ** 40) as number | undefined } = {}) {
  const removed: string[] = []
  const touched = new Set<string>()
  const session = { id: 'first' }
  const budget = createDiskBudget({
    maxPerSession: () => allowed,
    freeBytes: () => free,
    sessionId: () => session.id,
    // Any change from the text at booking counts as the player's work, so adding a name to touched
    // after recorded protects that clip.
    playersWorkOn: ({ basename }) => (touched.has(basename) ? 'a title' : ''),
    remove: async ({ basename }) => void removed.push(basename),
  })
  return { budget, removed, touched, session }
}

test.each([
  [{ free: 2 ** 31 }, { admitted: true }],
  [{ free: 2 ** 31 - 1 }, { admitted: false, reason: 'disk-floor' }],
  [{ free: undefined }, { admitted: true }],
  [{ allowed: 0 }, { admitted: false, reason: 'budget' }],
])('with %j', (room, answer) => {
  expect(start(room).budget.admit(50)).toEqual(answer)
})

test('only a better clip takes a place, the weakest and oldest one', async () => {
  const { budget, removed, session } = start()
  await budget.recorded(clip('newer', 30, 2))
  await budget.recorded(clip('older', 30, 1))
  // An equal score takes no place: 30 is not below 30.
  expect(budget.admit(30)).toEqual({ admitted: false, reason: 'budget' })
  expect(budget.admit(31)).toEqual({ admitted: true, evict: clip('older', 30, 1) })
  await budget.recorded(clip('best', 31), clip('older', 30, 1))
  expect(removed).toEqual(['older'])
  expect(budget.held().map(({ basename }) => basename)).toEqual(['newer', 'best'])
  session.id = 'second'
  // A new session id empties the list, so even a score of 1 finds room.
  expect(budget.admit(1)).toEqual({ admitted: true })
})

test('a clip that the player has worked on stays', async () => {
  const { budget, removed, touched } = start()
  await budget.recorded(clip('trimmed', 10))
  await budget.recorded(clip('plain', 20))
  touched.add('trimmed')
  expect(budget.admit(50)).toEqual({ admitted: true, evict: clip('plain', 20) })
  touched.add('plain')
  expect(budget.admit(50)).toEqual({ admitted: false, reason: 'budget' })
  // Titled while the better clip was being cut.
  await budget.recorded(clip('better', 50), clip('plain', 20))
  // With both held clips touched nothing can leave, so the session keeps three clips although two
  // are allowed.
  expect(removed).toEqual([])
})

test('a clip that comes late takes no place in a session that still has room', async () => {
  const { budget, removed, session } = start()
  await budget.recorded(clip('old', 10))
  session.id = 'second'
  await budget.recorded(clip('fresh', 20))
  // The new session forgot the old clip's booking text, so it counts as touched and stays; one
  // clip of two is held, so no other has to leave.
  await budget.recorded(clip('late', 50), clip('old', 10))
  expect(removed).toEqual([])
})
