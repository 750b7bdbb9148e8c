/*
 * Runs the release feed and the installer start against a local service. The signing script makes
 * a key and a signed release, the service hands both feed and file out over HTTP, and the feed
 * checks them and stores the file on disk. The hook before each test restores the served installer
 * and empties the download folder, so a test may spoil either. The feed file has no such hook: a
 * test that changes it must put it back.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startService, type RunningService } from '../../../standins/service/service.ts'
import { createReleaseFeed } from './release-feed.ts'
import { feedFileOf } from './release.ts'
import { startInstaller } from './start-installer.ts'

/** A program that notes how it was started; the rest makes it long enough to arrive in pieces. */
const INSTALLER = `#!/bin/sh\necho "$@" > installed\nexit 0\n${'#'.repeat(400_000)}\n`

const home = mkdtempSync(join(tmpdir(), 'kestova-updates-'))
const served = join(home, 'service', 'files', 'releases')
const feedFile = join(served, feedFileOf(process.platform))
const folder = join(home, 'updates')
let service: RunningService
let publicKey: string

/**
 * Returns what the script prints. With `--new-key` that text is used as the public key. The
 * script's path is relative, so the tests must run from the folder that holds `scripts`.
 */
const signRelease = (...options: string[]) =>
  execFileSync(process.execPath, ['scripts/sign-release.mjs', ...options], { encoding: 'utf8' }).trim()

/**
 * A function, because `service` and `publicKey` get their values in `beforeAll`.
 */
const openFeed = () => createReleaseFeed({ feedUrl: `${service.url}/releases`, publicKey, folder })
const fetchLatest = async (percents: number[] = []) => {
  const feed = openFeed()
  const release = await feed.latest()
  await feed.download(release, { signal: new AbortController().signal, onPercent: (now) => percents.push(now) })
  return feed.fileOf(release)
}

beforeAll(async () => {
  service = await startService({ port: 0, dataFolder: join(home, 'service'), films: false })
  const key = join(home, 'key.pem')
  const file = join(home, 'setup.sh')
  writeFileSync(file, INSTALLER)
  publicKey = signRelease('--new-key', key)
  signRelease('--key', key, '--version', '2.0.0', '--file', file, '--feed', served)
})
afterAll(async () => {
  // `service` is still undefined here if it failed to start.
  await service?.close()
  rmSync(home, { recursive: true, force: true })
})

beforeEach(() => {
  writeFileSync(join(served, 'setup.sh'), INSTALLER)
  rmSync(folder, { recursive: true, force: true })
})

test('a signed release is fetched and can be started', async () => {
  const percents: number[] = []
  const path = (await fetchLatest(percents)) ?? ''
  expect(percents.at(-1)).toBe(100)
  await startInstaller(path, { restart: true })
  // The script writes into its working directory, which `startInstaller` sets to the file's
  // folder. An empty file is falsy too, so the wait lasts until the text is there.
  const given = await vi.waitUntil(
    () => readdirSync(folder).includes('installed') && readFileSync(join(folder, 'installed'), 'utf8'),
  )
  expect(given).toBe(`--silent --after=${process.pid} --restart\n`)

  // Both words have nine letters, so the size still fits and the hash has to tell the difference.
  writeFileSync(path, INSTALLER.replace('installed', 'attacked_'))
  expect(await openFeed().fileOf(await openFeed().latest())).toBeUndefined()
})

test.each([
  ['is taken up where it ended', INSTALLER.slice(0, 300_000), 75],
  ['starts again when what is there belongs to another file', 'x'.repeat(300_000), 0],
  ['starts again when there is more than there should be', `${INSTALLER}more`, 0],
])('a download that was cut off %s', async (_how, kept, startsAbove) => {
  await fetchLatest()
  // A finished file would make `download` return before it looks at the part.
  for (const name of readdirSync(folder)) rmSync(join(folder, name))
  writeFileSync(join(folder, 'setup.sh.part'), kept)
  const percents: number[] = []
  expect(readFileSync((await fetchLatest(percents)) ?? '', 'utf8')).toBe(INSTALLER)
  // 300,000 of 400,040 bytes are 75 %, so a resumed download reports nothing lower. A refetch from
  // the start may begin near 0.
  expect(Math.min(...percents)).toBeGreaterThanOrEqual(startsAbove)
})

test('nothing is taken that the release key has not signed', async () => {
  const genuine = readFileSync(feedFile, 'utf8')
  const change = (fields: object) => writeFileSync(feedFile, JSON.stringify({ ...JSON.parse(genuine), ...fields }))
  try {
    for (const forged of [
      { version: '9.0.0' },
      { file: 'other.sh' },
      { sha512: '0'.repeat(128) },
      { signature: Buffer.alloc(64).toString('base64') },
    ]) {
      change(forged)
      await expect(openFeed().latest()).rejects.toThrow('signature')
    }
    // The pattern for file names refuses this while parsing, before the signature is looked at,
    // hence the other message.
    change({ file: '../setup.sh' })
    await expect(openFeed().latest()).rejects.toThrow('cannot be read')
  } finally {
    writeFileSync(feedFile, genuine)
  }

  // Again of equal length: the download runs to its end, the hash refuses it, and the part is
  // removed.
  writeFileSync(join(served, 'setup.sh'), INSTALLER.replace('exit 0', 'exit 1'))
  await expect(fetchLatest()).rejects.toThrow('not the file that was released')
  expect(readdirSync(folder)).toEqual([])
})
