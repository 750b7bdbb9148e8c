/*
 * Takes the updater through a release that is signed on the spot, with a shell script as the setup
 * program. Each test gets a fresh folder with a new key, signs version 99.0 into the feed of its
 * own Kestova, and stops that Kestova at the end. The first test installs the release, and the
 * second keeps the program busy so that the release has to wait.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'

let keys: string
beforeEach(() => (keys = mkdtempSync(join(tmpdir(), 'kestova-keys-'))))
afterEach(() => rmSync(keys, { recursive: true }))

/**
 * The path of the script is relative, so the tests must run from the project's folder. The output
 * is trimmed because it is used as the value of a variable.
 */
const signRelease = (...options: string[]) =>
  execFileSync(process.execPath, ['scripts/sign-release.mjs', ...options], { encoding: 'utf8' }).trim()

test('a signed update is downloaded from the feed and replaces the running program', async () => {
  const key = join(keys, 'key.pem')
  const setup = join(keys, 'setup.sh')
  const started = join(keys, 'started')
  // The script writes down its arguments, so the file shows both that the setup was started and
  // how.
  writeFileSync(setup, `#!/bin/sh\necho "$@" > '${started}'\n`)
  // The key is made while this argument is put together, so it exists when `prepare` signs with
  // it.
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
    // The wait for the message began before this call, or its one second could pass unseen.
    expect(await page.evaluate(() => electronAPI.updater.install())).toBe(true)
    await told
    await vi.waitUntil(() => existsSync(started))
    expect(readFileSync(started, 'utf8')).toMatch(/^--silent --after=\d+ --restart\n$/)
  } finally {
    await kestova.stop()
  }
})

test('a required update waits while speech is written down, even for its model', async () => {
  const key = join(keys, 'key.pem')
  const setup = join(keys, 'setup.sh')
  writeFileSync(setup, '#!/bin/sh\n')
  const models = createServer(() => {}).listen(0, '127.0.0.1') // never answers
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await once(models, 'listening')
  const kestova = await startKestova({
    environment: {
      KESTOVA_RELEASE_KEY: signRelease('--new-key', key),
      KESTOVA_WHISPER_PATH: process.execPath,
      KESTOVA_SPEECH_MODEL_URL: `http://127.0.0.1:${(models.address() as AddressInfo).port}`,
    },
    prepare(home) {
      signRelease('--key', key, '--version', '99.0', '--file', setup, '--feed', join(home, 'service/files/releases'))
      layClips(home, { 'a.mp4': { colors: ['red'] } })
    },
  })
  try {
    await kestova.page.evaluate(async () => {
      const { captions, media, updater } = electronAPI
      const [{ id: clipId } = { id: '' }] = await media.getClips()
      await captions.prepareCaptions(clipId)
      await captions.setEnabled(true)
      // The listener is there before `transcribe` starts, so the phase can't be missed.
      const isWaiting = new Promise<void>((waits) => {
        captions.onTranscribeProgress(({ phase }) => phase === 'downloading-model' && waits())
      })
      // Not awaited: the model never arrives, so waiting for the result would block the test.
      void captions.transcribe({ clipId, audio: 'everything' })
      await isWaiting
      // The update is looked for only when the download of the model is known to be under way.
      await updater.setForced(true)
      await updater.check()
    })
    await vi.waitFor(async () =>
      expect(await kestova.page.evaluate(() => electronAPI.updater.getState())).toMatchObject({ waitingFor: 'busy' }),
    )
  } finally {
    await kestova.stop()
    models.close()
  }
})
