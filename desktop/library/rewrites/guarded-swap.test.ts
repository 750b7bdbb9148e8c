/*
 * Runs the guarded swap on small text files in a fresh temporary folder and reads them back to see
 * which one ended up where. Each `open()` builds a new swap over the same folder, so it stands for
 * a restart: only what lies on disk, journals included, carries over.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createGuardedSwap } from './guarded-swap.ts'

let folder: string
const at = (name: string) => join(folder, name)
const read = (name: string) => (existsSync(at(name)) ? readFileSync(at(name), 'utf8') : undefined)

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-swap-'))
  writeFileSync(at('clip.mp4'), 'old')
  writeFileSync(at('next.mp4'), 'new')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const open = (storeFacts = async () => true) =>
  createGuardedSwap<string>({
    clipsFolder: folder,
    journalFolders: [at('journals'), at('.staging')],
    newJournals: () => at('journals'),
    parseFacts: String,
    storeFacts,
    onRecovered: async () => {},
  })
const swap = () => ({ clip: at('clip.mp4'), next: at('next.mp4'), original: at('kept.mp4'), facts: 'facts' })

test('when the old file cannot be kept, the clip is as it was', async () => {
  // A folder with something in it stands where the old file should go, so the move fails after the
  // new file is already in place, and both earlier moves must be taken back.
  mkdirSync(join(at('kept.mp4'), 'in the way'), { recursive: true })
  expect(await open().swap(swap())).toBe('undone')
  expect([read('clip.mp4'), read('next.mp4'), read('clip.mp4.trimbak')]).toEqual(['old', 'new', undefined])
  expect(await open().recover()).toBe(true)
  expect(read('clip.mp4')).toBe('old')
})

test('facts that could not be stored are stored at the next start, and no edit comes in between', async () => {
  const full = open(async () => false)
  expect(await full.swap(swap())).toBe('waiting')
  expect(await full.recover()).toBe(false)
  writeFileSync(at('other.mp4'), 'other')
  // The waiting journal is tried again first and fails again, so this swap ends before `other.mp4`
  // is touched.
  expect(await full.swap({ ...swap(), next: at('other.mp4') })).toBe('undone')

  const store = vi.fn<() => Promise<boolean>>(async () => true)
  expect(await open(store).recover()).toBe(true)
  expect(store).toHaveBeenCalledWith(at('clip.mp4'), 'facts')
  expect([read('clip.mp4'), read('kept.mp4')]).toEqual(['new', 'old'])
})

test.skipIf(process.platform === 'win32')('on a full disk one edit gets the room that is kept for it', async () => {
  const guarded = open()
  // The name must be the one `nameOf` derives from `clip.mp4`, plus `.tmp`; with another, the
  // journal would be written without meeting the full disk.
  const fillDisk = () => symlinkSync('/dev/full', at('journals/edit-2328ae29a728aac6.json.tmp'))
  // Fills the reserve, and thereby makes the folder that the link goes into.
  await guarded.recover()
  fillDisk()
  expect(await guarded.swap(swap())).toBe('done')
  writeFileSync(at('next.mp4'), 'newer')
  fillDisk()
  // The first swap used up the reserve, so nothing is left to release until `recover` fills it
  // again.
  expect(await guarded.swap(swap())).toBe('no-room')
  expect([read('clip.mp4'), read('next.mp4'), read('kept.mp4')]).toEqual(['new', 'newer', 'old'])
  await guarded.recover()
  fillDisk()
  expect(await guarded.swap(swap())).toBe('done')
})

test('a journal that names files elsewhere moves nothing, and holds nothing up', async () => {
  mkdirSync(at('.staging'))
  const journal = { clip: '../clip.mp4', next: 'next.mp4', facts: '' }
  // The name needs 16 hex digits, or `recover` would pass over the file and the test would prove
  // nothing.
  writeFileSync(at('.staging/edit-0123456789abcdef.json'), JSON.stringify(journal))
  expect(await open().recover()).toBe(true)
  expect([read('clip.mp4'), read('next.mp4')]).toEqual(['old', 'new'])
})
