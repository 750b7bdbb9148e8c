/*
 * Tests the fetching of listening models against a local HTTP server that hands out tiny files and
 * records the requested paths. The files are published once, while each test starts with an empty
 * request log and a model folder of its own, so no download carries over from one test to the
 * next.
 */
import { mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { publish } from '../test/onnx-model.ts'
import { createListeningModels, type ListeningModelList, readModelList } from './listening-models.ts'
import { createSocialModelDownloader } from './social-models.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-listening-'))
const published = join(folder, 'published')
let requests: string[] = []
const server = createServer(({ url = '' }, response) => {
  requests.push(url)
  try {
    // The file is read before anything is sent, so a missing one can still be answered with 404.
    response.end(readFileSync(join(published, url)))
  } catch {
    response.writeHead(404).end()
  }
})
let list: ListeningModelList
let place: { folder: string; baseUrl: string }

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  list = {
    classifier: publish(join(published, 'yamnet.onnx'), Buffer.from('which sound')),
    laughter: publish(join(published, 'laughter.onnx'), Buffer.from('is it laughter')),
    phrase: publish(join(published, 'wake-word/kestova_clip_that.v1.onnx'), Buffer.from('clip that')),
  }
})
beforeEach(() => {
  requests = []
  // The system picks the port when the server starts to listen, so the address can only be built
  // after `beforeAll`.
  place = {
    folder: mkdtempSync(join(folder, 'own-')),
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  }
})
afterAll(() => {
  server.close()
  // The folders of the tests lie inside this one and go with it.
  rmSync(folder, { recursive: true, force: true })
})

test('a model is fetched when it is missing or was changed, and only when the build names it', async () => {
  const models = createListeningModels({ ...place, list })
  const path = models.pathOf('phrase')
  await models.ensure(['phrase'])
  await models.ensure(['phrase'])
  expect(requests).toEqual(['/wake-word/kestova_clip_that.v1.onnx'])

  // Both texts are nine bytes long, so the size check of `isThere` still passes and only `verify`
  // notices the change.
  writeFileSync(path, 'clip this')
  utimesSync(path, 1, 1)
  expect([await models.isThere('phrase'), await models.verify('phrase')]).toEqual([true, false])
  await models.ensure(['phrase'])
  expect(readFileSync(path, 'utf8')).toBe('clip that')

  expect([models.isNamed('embedding'), await models.isThere('embedding')]).toEqual([false, false])
  await expect(models.ensure(['embedding'])).rejects.toThrow('this build has no embedding model')
})

test('the models of social moments come in two stages, in one run at a time', async () => {
  const models = createListeningModels({ ...place, list })
  const log = vi.fn<(message: string) => void>()
  const downloader = createSocialModelDownloader(models, log)
  const stages: boolean[][] = []
  const note = async () => {
    stages.push(await Promise.all([models.isThere('classifier'), models.isThere('laughter')]))
  }
  const onFailure = vi.fn<(error: unknown) => void>()
  downloader.ensure(note, onFailure)
  // This call must do nothing while the first run is under way; a second run would add stages and
  // log lines.
  downloader.ensure(note, onFailure)
  await vi.waitFor(() => expect(stages).toHaveLength(2))
  // Only the classifier is checked here: the downloader does not wait for `note`, so the laughter
  // model may or may not have arrived by then.
  expect(stages[0]?.[0]).toBe(true)
  expect(stages[1]).toEqual([true, true])
  expect(log.mock.calls.flat()).toEqual(['downloading yamnet.onnx', 'downloading laughter.onnx'])

  // With an empty list the classifier is still wanted, whereas laughter is skipped, so the run
  // fails on its first model.
  const poor = createSocialModelDownloader(createListeningModels({ ...place, list: {} }), log)
  poor.ensure(note, onFailure)
  await vi.waitFor(() => expect(onFailure).toHaveBeenCalledOnce())
  expect(log).toHaveBeenLastCalledWith('social models not downloaded: this build has no classifier model')
})

test('the list of the build is valid', () => {
  expect(readModelList()).toBeTypeOf('object')
})
