/*
 * Tests the catalogue tasks, the batch jobs and the review of game titles against a real store in
 * a temporary folder. Time stands still unless a test moves it, so rests and job states can be
 * checked without waiting. Each test begins with a new folder, and therefore with the sample data
 * and no rests left over from another test.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStore, type Store } from '../data/store.ts'
import { createGameTitles } from '../game-titles/game-titles.ts'
import { createBatchJobs } from './batch-jobs.ts'
import { createCatalogueTasks } from './catalogue-tasks.ts'
import { createGameMarks } from './game-marks.ts'

const MINUTE_MS = 60_000

let folder: string
let store: Store
let time: number
/**
 * Reads `time` at each call, so whatever was given this function notices when a test moves the
 * clock.
 */
const now = () => time

beforeEach(() => {
  time = Date.parse('2027-01-01T12:00:00Z')
  folder = mkdtempSync(join(tmpdir(), 'kestova-catalogue-'))
  store = createStore({ folder, now })
})
afterEach(() => {
  // Closed first, so that the store no longer uses the folder when it is deleted.
  store.close()
  rmSync(folder, { recursive: true })
})

test('a task does its work, and can only be started again after a pause', () => {
  const log = vi.spyOn(console, 'info').mockReturnValue()
  const [gameMarks, gameTitles] = [createGameMarks({ store }), createGameTitles({ store })]
  const tasks = createCatalogueTasks({ store, gameMarks, gameTitles, now })
  const mistaken = gameMarks.gamesWith('flagged').filter((id) => !gameMarks.gamesWith('explicit').includes(id))
  // Without wrongly flagged games among the samples, the checks below would pass without showing
  // anything.
  expect(mistaken).not.toEqual([])

  tasks.start('reevaluate-explicit-flags')
  expect(gameMarks.gamesWith('flagged').some((id) => mistaken.includes(id))).toBe(false)
  expect(log).toHaveBeenCalledWith(expect.stringContaining(`${mistaken.length} flags cleared`))
  expect(() => tasks.start('reevaluate-explicit-flags')).toThrow('running')
  // Longer than the 30 seconds that this task rests, so the next start must not throw.
  time += MINUTE_MS
  tasks.start('reevaluate-explicit-flags')

  tasks.start('backfill-game-titles')
  // A different task, but it shares the "titles" group with the one just started.
  expect(() => tasks.start('consolidate-game-titles')).toThrow('running')
  log.mockRestore()
})

test('a batch job is completed, and after its import fewer games are waiting', () => {
  const jobs = createBatchJobs({ store, gameMarks: createGameMarks({ store }), now })
  const waiting = () => jobs.pendingCounts()['content_safety'] ?? 0
  const before = waiting()
  // A skipped job has no `batchId`, hence the default. The sample job of this type has expired, so
  // it doesn't stand in the way.
  const { batchId = '' } = jobs.submit('content_safety')
  const status = () => jobs.list().find((job) => job.batchId === batchId)?.status

  expect(status()).toBe('validating')
  expect(jobs.submit('content_safety')).toEqual({ status: 'skipped', reason: 'already_in_flight' })
  // The sample job for themes failed and waits 30 minutes for its retry.
  expect(jobs.submit('theme_inference')).toEqual({ status: 'skipped', reason: 'already_queued_for_retry' })
  expect(() => jobs.import(batchId)).toThrow('not complete')
  time += MINUTE_MS
  expect(status()).toBe('in_progress')
  // Two minutes after the start, which is past the 90 seconds that a job takes.
  time += MINUTE_MS
  expect(status()).toBe('completed')
  const { updated } = jobs.import(batchId)
  expect(updated).toBeGreaterThan(0)
  // Compared with `updated` rather than the size of the job, because games from failed requests go
  // on waiting.
  expect(waiting()).toBe(before - updated)
  expect(jobs.import(batchId).updated).toBe(0)
})

test('decisions that staff make about a title are kept when jobs run later', () => {
  const titles = createGameTitles({ store })
  const queue = () => titles.toReview('', null).map(({ titleId }) => titleId)
  const [first, second, ...others] = titles.toReview('', 'AMBIGUOUS_MATCH')
  // Needs a second listing, so that splitting one off leaves the title with at least one.
  const many = others.find((title) => titles.listingsOf(title).length > 1)
  const [target] = titles.sameNamed(second!)
  // The listings are noted before the decisions below move them to other titles.
  const [moved] = titles.listingsOf(second!)
  const [, stray] = titles.listingsOf(many!)

  titles.confirm(first!.titleId)
  titles.merge(second!.titleId, target!.titleId)
  titles.split(stray!.externalGameId)
  // These two run in the order that staff are told to use. They regroup listings, so they are what
  // could undo the three decisions above.
  titles.rekey()
  titles.assign()

  expect(titles.search(first!.canonicalName)).toContainEqual({ ...first, reviewReason: null, isSettled: true })
  expect(titles.listingsOf(target!).map(({ externalGameId }) => externalGameId)).toContain(moved!.externalGameId)
  // The listing that was split off is still alone under its title, and no other title is found by
  // its name.
  expect(titles.search(stray!.name).map((title) => titles.listingsOf(title).length)).toEqual([1])
  expect(queue()).not.toContain(first!.titleId)
  expect(queue()).not.toContain(second!.titleId)
  expect(() => titles.merge(first!.titleId, first!.titleId)).toThrow('itself')
})
