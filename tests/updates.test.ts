import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startKestova } from './kestova.ts'

let keys: string
beforeEach(() => (keys = mkdtempSync(join(tmpdir(), 'kestova-keys-'))))
afterEach(() => rmSync(keys, { recursive: true }))

const signRelease = (...options: string[]) =>
  execFileSync(process.execPath, ['scripts/sign-release.mjs', ...options], { encoding: 'utf8' }).trim()

test('a signed update is downloaded from the feed and replaces the running program', async () => {
  const key = join(keys, 'key.pem')
  const setup = join(keys, 'setup.sh')
  const started = join(keys, 'started')
  writeFileSync(setup, `#!/bin/sh\necho "$@" > '${started}'\n`)
  const kestova = await startKestova({
    environment: { KESTOVA_RELEASE_KEY: signRelease('--new-key', key) },
    prepare(home) {
      const feed = join(home, 'service', 'files', 'releases')
      signRelease('--key', key, '--version', '99.0', '--file', setup, '--feed', feed)
    },
  })
  try {
    const { page } = kestova
    expect(await page.evaluate(() => electronAPI.updater.check())).toMatchObject({
      status: 'available',
      version: '99.0',
    })
    await vi.waitFor(async () =>
      expect(await page.evaluate(() => electronAPI.updater.getState())).toMatchObject({ status: 'downloaded' }),
    )
    // The message is shown for a second, until the program closes.
    const told = page.getByText('Kestova will close and reopen on 99.0.').waitFor()
    expect(await page.evaluate(() => electronAPI.updater.install())).toBe(true)
    await told
    await vi.waitUntil(() => existsSync(started), { timeout: 10_000 })
    expect(readFileSync(started, 'utf8')).toMatch(/^--silent --after=\d+ --restart\n$/)
  } finally {
    await kestova.stop()
  }
})
