/*
 * Runs the watchers on a real folder: one new file leads to one call, and after the stop a further
 * file leads to none.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createFolderWatchers } from './folder-watchers.ts'

/** Longer than a folder must be quiet before its changes are told. */
const TOLD_MS = 1200

test('changes are told until the end, also if a listing still wants to watch after it', async () => {
  const folder = newTempFolder('watched')
  const onChange = vi.fn<() => void>()
  const watchers = createFolderWatchers({ onChange })
  await watchers.watch(async () => [folder])
  writeFileSync(join(folder, 'first.mp4'), '')
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce())

  watchers.stop()
  // Returns without opening a watcher, since the stop is remembered. Otherwise the second file
  // would bring another call after 800 ms, well within the delay.
  await watchers.watch(async () => [folder])
  writeFileSync(join(folder, 'second.mp4'), '')
  await delay(TOLD_MS)
  expect(onChange).toHaveBeenCalledOnce()
})
