/*
 * Runs the whole stream editor inside a small mounted component, against a fake host that keeps
 * one changing record. The tests change sections, pins, names and the selection, then compare what
 * the editor shows with what the host was sent. Saving of sections is delayed, so time is moved by
 * hand, and promises have to be flushed before results that arrive asynchronously can be checked.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import type { VodRecord } from '../../../../shared/records/vod.ts'
import { fakeBridge } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import type { EditorPlayer } from '../player/use-editor-player.ts'
import { sampleStream } from './sample-stream.ts'
import { useStreamEditor } from './use-stream-editor.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const clipOf = (sessionClientId: string) => ({ id: sessionClientId, vod: { sessionClientId } }) as LibraryClip

/**
 * Opens the editor with a recording, by default of ten minutes. The fake host stores all changes unless `refuses` is
 * set.
 */
async function openEditor(facts: Partial<VodRecord> = {}, duration = 600) {
  const host = { record: sampleStream(facts), refuses: false }
  // Makes a host method that stores one field and returns the new record. Undefined stands for a
  // refusal.
  const keep = (field: keyof VodRecord) =>
    vi.fn<(id: string, value: unknown) => Promise<VodRecord | undefined>>(async (_id, value) => {
      if (host.refuses) return undefined
      // A null from the editor clears the field, so it is stored as undefined.
      host.record = { ...host.record, [field]: value ?? undefined }
      return host.record
    })
  const vod = {
    list: async () => [host.record, sampleStream({ id: 'vod-two', sessionClientId: 'two' })],
    onSessionUpdated: () => () => {},
    setCuts: keep('cuts'),
    setPins: keep('pins'),
    // Gives the same answer as a refusal, whatever `refuses` says, so no test can expect a new
    // name to last.
    setMomentLabel: async () => undefined,
  }
  fakeBridge({ vod })
  const clip = ref(clipOf('one'))
  const player = { duration, time: 0 } as EditorPlayer
  let editor: ReturnType<typeof useStreamEditor> | undefined
  // `useI18n` has to be called in the setup of a component, so the editor is created in one that
  // renders nothing.
  const component = {
    setup() {
      editor = useStreamEditor({ clip: () => clip.value, player, twitch: () => undefined })
      return () => null
    },
  }
  const shown = mount(component, { global: { plugins: [testI18n(), createPinia()] } })
  // The recordings come from an asynchronous `list`, so the record isn't there right after
  // mounting.
  await flushPromises()
  if (!editor) throw new Error('the editor did not start')
  return { editor, host, vod, clip, shown }
}

const section = (startSec: number, endSec: number) => ({ startSec, endSec })

test('several quick changes are stored once, and the last one at once when another recording is opened', async () => {
  const { editor, vod, clip } = await openEditor()
  for (const endSec of [20, 30, 40]) editor.setSections([section(10, endSec)])
  await vi.advanceTimersByTimeAsync(400)
  // Two points make three parts. Those before 10 s and after 40 s are removed, and the middle one
  // is the section.
  const plan = { points: [10, 40], removed: [true, false, true] }
  expect(vod.setCuts.mock.calls).toEqual([['vod-one', plan]])

  editor.setSections([])
  clip.value = clipOf('two')
  await flushPromises()
  // No time has passed since the change, so this call comes from leaving the recording. It must
  // still carry the id of the old one, and null because no sections are left.
  expect(vod.setCuts.mock.lastCall).toEqual(['vod-one', null])
  expect(editor.record?.id).toBe('vod-two')
})

test('selection and sections are kept when the service recognises the stream', async () => {
  const moments = [{ externalId: 'kill', atMs: 0, offsetMs: 5000, category: 'kill', source: 'gep' as const }]
  const { editor, clip } = await openEditor({ moments })
  editor.selection.toggle('kill')
  editor.setSections([section(100, 160)])
  // The clip is a new object with a server id, but its client id is the same. This must not count
  // as opening another recording.
  clip.value = { ...clip.value, vod: { sessionClientId: 'one', serverSessionId: 'stream-1' } } as LibraryClip
  await flushPromises()
  expect([...editor.selection.selected]).toEqual(['kill'])
  expect(editor.sections).toEqual([section(100, 160)])
})

test('a change that the host refuses is undone', async () => {
  const moments = [{ externalId: 'kill', atMs: 0, offsetMs: 5000, category: 'kill', source: 'gep' as const }]
  const { editor, host } = await openEditor({ moments, pins: [{ id: 'old', offsetSec: 1 }] })
  host.refuses = true

  editor.setSections([section(0, 60)])
  const pinned = editor.edits.addPin(9)
  const renamed = editor.edits.rename('kill', ' First blood ')
  // Read before anything is awaited, so it shows the changes while the host hasn't answered yet.
  // The order is by time: the old pin at 1 s, the kill at 5 s, the new pin at 9 s.
  expect(editor.moments.map(({ label }) => label)).toEqual([undefined, 'First blood', 'Marker 2'])
  expect(editor.sections).toHaveLength(1)

  // The sections reach the host only after this delay, and are refused then.
  await vi.advanceTimersByTimeAsync(400)
  expect([await pinned, await renamed]).toEqual([undefined, undefined])
  expect(editor.moments.map(({ label }) => label)).toEqual([undefined, undefined])
  expect(editor.sections).toEqual([])
})

test('a marker gets the next free name, and there can be at most two hundred', async () => {
  const { editor, host } = await openEditor({ pins: [{ id: 'a', offsetSec: 1, label: 'Marker 2' }] })
  await editor.edits.addPin(2)
  expect(host.record.pins?.at(-1)?.label).toBe('Marker 3')
  // The limit is checked before the host is called, so `setPins` must stay untouched.
  const full = await openEditor({ pins: Array.from({ length: 200 }, (_, n) => ({ id: `${n}`, offsetSec: n })) })
  expect(await full.editor.edits.addPin(300)).toBeUndefined()
  expect(full.vod.setPins).not.toHaveBeenCalled()
})

test('sections are exported as long as all that is in them is selected', async () => {
  const moments = ['kill', 'ace'].map((category) => ({
    externalId: category,
    atMs: 0,
    offsetMs: 5000,
    category,
    source: 'gep' as const,
  }))
  const { editor } = await openEditor({ moments })
  editor.setSections([section(0, 11), section(100, 160)])
  await flushPromises()
  editor.selection.selectCuts(true)
  expect([...editor.selection.selected]).toEqual(['kill', 'ace', 'cut-100'])
  expect(editor.selection.extraMoments).toMatchObject([{ id: 'cut-100', offsetSec: 100, label: 'Clip 2' }])
  expect(editor.selection.cuts).toEqual([section(0, 11), section(100, 160)])
  // Moving the edge changes the id from `cut-100` to `cut-101`. The selection has to pass to the
  // new id, since the section was selected as a whole.
  editor.setSections([section(0, 11), section(101, 160)])
  await flushPromises()
  expect(editor.selection.cuts).toEqual([section(0, 11), section(101, 160)])
  editor.selection.toggle('ace')
  expect(editor.selection.cuts).toEqual([section(101, 160)])
  // With a different number of sections nothing is carried over, and the id of the removed section
  // leaves the selection. The first section isn't exported, because `ace` is still off.
  editor.setSections([section(0, 11)])
  await flushPromises()
  expect([...editor.selection.selected]).toEqual(['kill'])
  expect(editor.selection.cuts).toEqual([])
})

test("cutting around all moments of a long stream stops when it can't store more sections", async () => {
  const moments = Array.from({ length: 400 }, (_, n) => ({
    externalId: `${n}`,
    atMs: 0,
    offsetMs: n * 60_000,
    category: 'kill',
    source: 'gep' as const,
  }))
  // The moments are 60 s apart and a clip is at most 18 s long, so no two clips touch and each
  // needs a section of its own.
  const { editor, vod } = await openEditor({ moments }, 24_000)
  const { added, isFull } = editor.cutAround(editor.moments)
  expect([added.length, isFull]).toEqual([250, true])
  expect(editor.sections).toHaveLength(250)
  await vi.advanceTimersByTimeAsync(400)
  expect(vod.setCuts).toHaveBeenCalledOnce()
  // The first three already have sections, so a full plan doesn't matter to them. The last moment
  // has none and can't get one.
  expect(editor.cutAround(editor.moments.slice(0, 3))).toEqual({ added: [], isFull: false })
  expect(editor.cutAround(editor.moments.slice(-1))).toEqual({ added: [], isFull: true })
})
