/*
 * Runs the fetching of the newer media tool against a local server that hands out small zip
 * archives built in memory. A shell script stands in for the program, and its exit code decides
 * whether the tool accepts it. All attempts share one folder, so the refused ones come first and
 * must leave it empty for the last check to count files.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createNewerMediaTool } from './newer-media-tool.ts'

/** Large enough to come in many pieces, and not quite the same all over. */
const program = (answer: number) =>
  `#!/bin/sh\nexit ${answer}\n${Array.from({ length: 40_000 }, (_, line) => `# ${line * line}`).join('\n')}`
/**
 * Only the third entry has the exact path asked for. The others share its file name or its folder,
 * so matching by either alone would pick the wrong content.
 */
const archiveOf = (answer: number) =>
  zipSync({
    '../../../ffmpeg.exe': strToU8('outside'),
    'tool/doc/bin/ffmpeg.exe': strToU8('another'),
    'tool/bin/ffmpeg.exe': strToU8(program(answer)),
    'tool/bin/ffplay.exe': strToU8('not used'),
  })
const archives: Record<string, Uint8Array> = { '/works': archiveOf(0), '/broken': archiveOf(1) }

let requests = 0
const server = createServer(({ url = '' }, response) => {
  requests += 1
  response.end(archives[url])
})
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)))
afterAll(() => server.close())

const sha256Of = (path: string) =>
  createHash('sha256')
    .update(archives[path] ?? '')
    .digest('hex')

test('the tool alone is taken out of its archive, once', async () => {
  const { port } = server.address() as AddressInfo
  const folder = newTempFolder('media-tool')
  const published = { bytes: 2 ** 24, mayBeSmaller: true, programs: 'tool/bin' }
  const open = (path: string, sha256 = sha256Of(path)) =>
    createNewerMediaTool(folder, { ...published, address: `http://127.0.0.1:${port}${path}`, sha256 })

  // The first has sound content but the wrong hash; the second has the right hash, but its program
  // exits with 1. Neither makes `fetch` reject.
  for (const refused of [open('/works', sha256Of('/broken')), open('/broken')]) {
    await refused.fetch()
    expect([refused.path(), readdirSync(folder)]).toEqual([undefined, []])
  }

  // The refused attempts have made requests of their own.
  requests = 0
  const tool = open('/works')
  await tool.fetch()
  // A new object for the same hash finds the program on disk and asks the server for nothing.
  await open('/works').fetch()
  const path = tool.path() ?? ''
  expect([requests, dirname(path), readdirSync(folder).length]).toEqual([1, folder, 1])
  expect(readFileSync(path, 'utf8')).toBe(program(0))
})
