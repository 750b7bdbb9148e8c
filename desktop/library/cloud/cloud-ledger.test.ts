/*
 * Runs the cloud ledger on real files in a temporary folder that is made anew for each test. The
 * tests sign in, switch or sign out by assigning `account`, which the ledger asks for again at
 * each call. The clock stands still at 1000, so link times and stale marks can be foretold
 * exactly.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createCloudLedger, fileChangedSince } from './cloud-ledger.ts'

let userData: string
let account: string | undefined
beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'kestova-ledger-'))
  account = 'one'
})
afterEach(() => rmSync(userData, { recursive: true, force: true }))

const open = () => createCloudLedger({ userData, accountKey: () => account, now: () => 1000 })
function file(name: string, content = 'clip') {
  const path = join(userData, name)
  writeFileSync(path, content)
  return path
}

test('each account sees its own links, and keeps them through the other’s changes', async () => {
  const ledger = open()
  const path = file('a.mp4')
  await ledger.link(path, 'cloud-1')
  account = 'two'
  expect(ledger.links()).toEqual([])
  await ledger.link(path, 'cloud-2')
  // No cloud id is known and the link from 1000 is older than 5000, so account two loses its row,
  // while that of account one must stay.
  await ledger.prune(new Set(), 5000)
  account = undefined
  await ledger.link(path, 'nobody')
  expect(ledger.links()).toEqual([])
  account = 'one'
  // A second ledger reads the links back from disk. The size is 4 for the four bytes of 'clip'.
  expect(open().links()).toMatchObject([{ cloudClipId: 'cloud-1', path, size: 4 }])
})

test('a second edit is always later than the first', async () => {
  const ledger = open()
  const path = file('a.mp4')
  await ledger.link(path, 'cloud-1')
  await ledger.markStale(path)
  await ledger.markStale(path)
  // The first mark is max(1000, 0 + 1) = 1000, the second max(1000, 1000 + 1) = 1001.
  expect(ledger.staleLinks()).toMatchObject([{ staleSince: 1001 }])
  writeFileSync(path, 'longer than before')
  const [link] = ledger.links()
  expect(link && fileChangedSince(path, link)).toBe(true)
})

test('a damaged file is set aside, not overwritten', async () => {
  file('cloud-clip-links.json', '[{"cloudClipId": ')
  const ledger = open()
  expect(ledger.links()).toEqual([])
  await ledger.link(file('a.mp4'), 'cloud-1')
  expect(readdirSync(userData).some((name) => name.startsWith('cloud-clip-links.json.corrupt-'))).toBe(true)
})
