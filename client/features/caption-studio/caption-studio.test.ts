/*
 * Checks the caption studio from the page's side, against a fake host that keeps captions and
 * styles in memory. `openStudio` joins the two, and the tests then compare what the host has
 * stored with what the studio shows. Many tests hold back the host's answers, because the
 * difficult cases are edits, transcriptions and drawings that overlap or outlive the page. Such a
 * test must start its work first, then release the answers, and only then await the results;
 * awaiting earlier would never end. The last tests call the functions for times, line breaks and
 * positions directly, without a studio.
 */
import { ref } from 'vue'
import { expect, test, vi } from 'vitest'
import { validateCues } from '../../../desktop/media/captions/caption-cues.ts'
import type { CaptionsView, TranscriptionProgress } from '../../../shared/bridge/captions.ts'
import type { ElectronApi } from '../../../shared/bridge/index.ts'
import { captionPresets, resolveCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import { inSetup } from '../../test/in-setup.ts'
import { areTyped } from './clip-state.ts'
import { clampCue } from './cues/cue-bounds.ts'
import { freeSlot } from './cues/free-slot.ts'
import { reflowCues } from './cues/reflow-cues.ts'
import { fitCaptionBox, safeArea } from './safe-area.ts'
import { nudgeCue } from './timeline/nudge-cue.ts'
import { useCaptionStudio } from './use-caption-studio.ts'

const cue = (startSec: number, endSec: number, text = ''): ManifestCaption => ({ startSec, endSec, text })
const texts = (cues: readonly ManifestCaption[]) => cues.map(({ text }) => text)
/**
 * A timer fires only after the promise callbacks that are already queued, so one call lets a whole
 * chain of resolved promises finish.
 */
const settle = () => new Promise((done) => setTimeout(done))

/**
 * Stands in for `textMeasurer` and ignores the style: every character is 32 wide, so line breaks
 * don't depend on the fonts or canvas of the test environment.
 */
const wideLetters = () => (text: string) => text.length * 32

/** A fake host that stores the captions of some clips, and answers when it is told to. */
function machine(stored: Record<string, ManifestCaption[]>) {
  const styles: Record<string, CaptionsView['style']> = {}
  // The captions are cloned for each answer, so the studio never holds the host's own objects. It
  // therefore has to recognise a caption again after each edit, as it can't compare objects.
  const view = (clipId: string): CaptionsView => ({
    clipBasename: `${clipId}.mp4`,
    durationSec: 20,
    cues: structuredClone(stored[clipId] ?? []),
    style: styles[clipId] ?? { preset: 'bold-pop' },
    resolvedStyle: resolveCaptionStyle(styles[clipId]),
  })
  let tell: ((progress: TranscriptionProgress) => void) | undefined
  const waiting: (() => void)[] = []
  const state = { isSlow: false, sent: 0 }
  // While `isSlow` is set, an update stops here until `answerAll` releases it. Otherwise there is
  // nothing to wait for, and the update continues at once.
  const answering = () => (state.isSlow ? new Promise<void>((answer) => waiting.push(answer)) : undefined)
  const captions = {
    prepareCaptions: async () => true,
    getCaptions: async (clipId: string) => (clipId in stored ? view(clipId) : null),
    getStatus: async () => ({ enabled: true, transcribing: false }),
    onTranscribeProgress: (listener: (progress: TranscriptionProgress) => void) => {
      tell = listener
      return () => {}
    },
    async updateCaptions({ clipId, cues }: { clipId: string; cues: ManifestCaption[] }) {
      // Counted before the check, so refused edits count too. Changes of style are not counted.
      state.sent += 1
      await answering()
      // The JSON round trip leaves plain data only, without the identity of the objects that were
      // sent. The check compares with what is stored when the answer is given, not when the edit
      // was sent, and its 20 is the duration that `view` reports.
      const result = validateCues(JSON.parse(JSON.stringify(cues)), stored[clipId] ?? [], 20)
      if (!result.ok) return result
      stored[clipId] = result.cues
      return { ok: true, captions: view(clipId) }
    },
    async updateStyle({ clipId, style }: { clipId: string; style: CaptionsView['style'] }) {
      await answering()
      styles[clipId] = style
      return { ok: true, captions: view(clipId) }
    },
    transcribe: vi.fn<() => Promise<object>>(async () => ({ ok: false, reason: 'cancelled' })),
  }
  return {
    state,
    stored,
    styles,
    captions: captions as unknown as ElectronApi['captions'],
    transcribe: captions.transcribe,
    tell: (progress: TranscriptionProgress) => tell?.(progress),
    async answerAll() {
      // Edits of one clip run in turn, so answering one can make the next arrive in `waiting`.
      // Hence the pause after each answer, and the length is read again each time.
      while (waiting.length > 0) {
        waiting.shift()?.()
        await settle()
      }
    },
  }
}

async function openStudio(stored: Record<string, ManifestCaption[]>, clipId = ref('a')) {
  const host = machine(stored)
  const studio = inSetup(() => useCaptionStudio(clipId, { captions: host.captions }))
  await settle()
  return { host, studio, clipId }
}

// The indexes belong to the list as it is when the calls are made. Nothing is stored yet, so 1
// means 'two' and 2 means 'three', although the first edit removes a caption before the others get
// their turn. The retiming must also build on the new text, which gives 'second' from 4.5 to 6.
test('several quick edits are all stored, each for its caption and clip, even after the page has changed', async () => {
  const { host, studio, clipId } = await openStudio({
    a: [cue(0, 2, 'one'), cue(4, 6, 'two'), cue(8, 10, 'three')],
    b: [cue(1, 2, 'other')],
  })
  host.state.isSlow = true
  const edits = [
    studio.deleteCue(0),
    studio.updateCueText(1, 'second'),
    studio.retimeCue(1, { startSec: 4.5, endSec: 6 }),
    studio.updateCueText(2, 'third'),
  ]
  // The page moves on while the edits are unanswered. They must still go to clip `a`, and their
  // late answers must not replace the captions of `b`.
  clipId.value = 'b'
  await settle()
  await host.answerAll()
  expect(await Promise.all(edits)).toEqual([true, true, true, true])
  expect(host.stored['a']).toMatchObject([cue(4.5, 6, 'second'), cue(8, 10, 'third')])
  expect([studio.phase, texts(studio.cues)]).toEqual(['applied', ['other']])
})

test('a new caption gets the next free time, and its neighbour stays where it is', async () => {
  const { host, studio } = await openStudio({ a: [] })
  expect(await studio.startManually(4)).toBe(true)
  expect([host.stored['a'], studio.phase, studio.selectedIndex]).toMatchObject([[cue(4, 6)], 'applied', 0])
  // Second 5 lies within the caption from 4 to 6, so the next gap starts at 6, and the new caption
  // gets the usual two seconds, 6 to 8.
  await studio.addCue(5)
  expect([host.stored['a'], studio.selectedIndex]).toMatchObject([[cue(4, 6), cue(6, 8)], 1])
  // The added caption lacks the `edited` mark, and one such caption is enough to make the result
  // false.
  expect([areTyped(studio.cues), areTyped([...studio.cues, cue(9, 10, 'heard')])]).toEqual([true, false])
  // The second caption was selected. It stays selected when the first is deleted, so its index
  // falls from 1 to 0.
  await studio.deleteCue(0)
  expect([texts(studio.cues).length, studio.selectedIndex]).toEqual([1, 0])
  await studio.clearCues()
  expect([studio.phase, studio.selectedIndex]).toEqual(['ready', undefined])
})

test('a refused edit shows the reason and changes nothing', async () => {
  const { host, studio } = await openStudio({ a: [cue(0, 20, 'all of it')] })
  expect([await studio.updateCueText(0, 'x'.repeat(121)), studio.failure]).toEqual([false, 'text-too-long'])
  // Keeps the count as a number, to show that a lack of room is noticed before anything is sent to
  // the host.
  const { sent } = host.state
  expect([await studio.addCue(3), studio.failure, host.state.sent]).toEqual([false, 'no-room', sent])
  expect(texts(studio.cues)).toEqual(['all of it'])
})

test('captions with the default style fit into an upright part of a wide clip', async () => {
  const { host, studio } = await openStudio({ a: [cue(0, 4, 'far too many words for such a narrow picture')] })
  // Choosing an alignment resets both offsets, even one given in the same change, so the 0.2 is
  // stored as 0.
  await studio.updateStyle({ align: 'left', offsetXPercent: 0.2 })
  expect(host.styles['a']).toMatchObject({ align: 'left', offsetXPercent: 0 })
  // A preset on its own replaces the whole style. The exact comparison below shows that the left
  // alignment and the offsets are gone.
  await studio.updateStyle({ preset: 'bold-pop' })
  expect(host.styles['a']).toEqual({ preset: 'bold-pop' })

  // The narrower box is stored first, and the captions are then split to suit it. The text needs
  // more than two lines there, so the words of the first two lines stay in one caption and the
  // rest become a second.
  expect(await studio.fitToSafeArea(safeArea('9:16', 16 / 9), 16 / 9, wideLetters)).toBe(true)
  expect(host.styles['a']?.boxWidthPercent).toBe(0.282)
  expect(texts(host.stored['a'] ?? [])).toEqual(['far too many words for such a', 'narrow picture'])
})

test('quick changes of a style add up before the first is stored', async () => {
  const { host, studio } = await openStudio({ a: [cue(0, 2, 'one')] })
  host.state.isSlow = true
  // Reads the size anew for each call. The three steps reach 70 only if each one already counts
  // the unstored ones, as 66, 68 and 70; based on the stored style, all would ask for 66.
  const enlarge = () => studio.updateStyle({ fontSizePx: studio.resolvedStyle.fontSizePx + 2 })
  const steps = [enlarge(), enlarge(), studio.updateStyle({ italic: true }), enlarge()]
  await settle()
  await host.answerAll()
  expect(await Promise.all(steps)).toEqual([true, true, true, true])
  expect(host.styles['a']).toEqual({ preset: 'bold-pop', fontSizePx: 70, italic: true })
})

test('a transcription belongs to its clip, and can be undone', async () => {
  const { host, studio } = await openStudio({ a: [cue(0, 2, 'mine')] })
  const ends: ((answer: object) => void)[] = []
  // Replaces the immediate 'cancelled' answer with one that stays open until the test ends it
  // through `ends`.
  host.transcribe.mockImplementation(() => new Promise((end) => ends.push(end)))
  void studio.generate('isolated-mic')
  await settle()
  // Progress is matched by file name. The report for `b.mp4` must leave this clip at 0, although
  // it says 0.9.
  host.tell({ clipBasename: 'b.mp4', phase: 'transcribing', fraction: 0.9 })
  expect([studio.phase, studio.progress]).toEqual(['transcribing', 0])
  host.tell({ clipBasename: 'a.mp4', phase: 'transcribing', fraction: 0.5 })
  // The fraction describes one phase of the work and not the whole, so 0.5 is shown as 0.7.
  expect(studio.progress).toBeCloseTo(0.7)
  ends.pop()?.({ ok: false, reason: 'cancelled' })
  await settle()
  expect(studio.phase).toBe('cancelled')
  studio.undoCancel()
  expect(studio.phase).toBe('applied')
  // Without an argument, the audio chosen for the previous attempt is used again.
  void studio.generate()
  await settle()
  expect(host.transcribe).toHaveBeenLastCalledWith({ clipId: 'a', audio: 'isolated-mic' })
  ends.pop()?.({ ok: false, reason: 'no-isolated-mic' })
  await settle()
  expect([studio.phase, studio.failure]).toEqual(['failed', 'no-isolated-mic'])
  studio.undoCancel()
  expect([studio.phase, studio.failure]).toEqual(['applied', undefined])
})

test('a line that is being edited stays open when the clip is trimmed elsewhere', async () => {
  const { host, studio } = await openStudio({ a: [cue(1, 2, 'one'), cue(6, 8, 'six')] })
  studio.selectCue(1)
  // 'one' is gone, and 'six' has both a new index and a new start. With a different number of
  // captions and no equal start, only the text can still link the old caption to the new one.
  host.stored['a'] = [cue(2, 4, 'six')]
  await studio.refresh()
  expect([studio.selectedIndex, texts(studio.cues)]).toEqual([0, ['six']])
})

test('captions are still being drawn when the player returns', async () => {
  const { host, studio } = await openStudio({ a: [cue(0, 2, 'one')] })
  const ends: ((answer: object) => void)[] = []
  Object.assign(host.captions, { burn: () => new Promise((end) => ends.push(end)) })
  const burn = studio.burn()
  // This second studio has a host of its own, without a `burn`. It can only know about the drawing
  // through state that is kept outside a single studio.
  const { studio: later } = await openStudio(host.stored)
  expect(later.burning).toBe(true)
  ends[0]?.({ ok: true, output: 'a-captioned.mp4' })
  await burn
  expect(later.burning).toBe(false)
})

test('after a reload, the page finds a drawing that is running, and the reason if it fails', async () => {
  const host = machine({ c: [cue(0, 2, 'one')] })
  const ends: ((answer: object) => void)[] = []
  Object.assign(host.captions, {
    // The status alone reports the drawing, as no `burn` was called here. `awaitBurn` then
    // delivers how it ends.
    getStatus: async () => ({ enabled: true, transcribing: false, burning: true }),
    awaitBurn: () => new Promise((end) => ends.push(end)),
  })
  const studio = inSetup(() => useCaptionStudio('c', { captions: host.captions }))
  await settle()
  const found = studio.findBurn()
  expect(studio.burning).toBe(true)
  ends[0]?.({ ok: false, reason: 'disk-full' })
  await found
  expect([studio.burning, studio.burnProblem]).toEqual([false, 'disk-full'])
})

// In the third case the gap from 4 to 4.5 is used although it is shorter than two seconds. In the
// fourth, nothing is free after 6, so the search starts again at 0. In the last, 0.05 seconds
// remain, less than the minimum of 0.1.
test.each([
  ['an empty clip', [], 4, [4, 6]],
  ['a caption that covers the time', [cue(3, 7)], 4, [7, 9]],
  ['a short gap', [cue(0, 4), cue(4.5, 9)], 4, [4, 4.5]],
  ['no room after it', [cue(5, 20)], 6, [0, 2]],
  ['no room at all', [cue(0, 19.95)], 6, undefined],
])('the free time for a new caption: %s', (_, cues, atSec, expected) => {
  const slot = freeSlot(cues, atSec, 20)
  expect(slot && [slot.startSec, slot.endSec]).toEqual(expected)
})

test('captions stop at their neighbours and have a minimum length', () => {
  const cues = [cue(1, 3), cue(4, 6), cue(8, 10)]
  // The neighbours leave 3 to 8, so the start moves from 2.12 to 3, while the end is only rounded.
  // In the next case 0.02 seconds are too short, and the end moves to 6.08.
  expect(clampCue(cues, 1, { startSec: 2.123, endSec: 4.123 }, 20)).toEqual({ startSec: 3, endSec: 4.12 })
  expect(clampCue(cues, 1, { startSec: 5.98, endSec: 6 }, 20)).toEqual({ startSec: 5.98, endSec: 6.08 })
  // A step that a neighbour or the end of the clip blocks gives undefined instead of unchanged
  // times. A free step moves by 0.1, as in the last case.
  expect(nudgeCue(cues, 2, 10, { direction: 1, onlyEnd: false })).toBeUndefined()
  expect(nudgeCue([cue(1, 3), cue(3, 6)], 0, 20, { direction: 1, onlyEnd: true })).toBeUndefined()
  expect(nudgeCue(cues, 1, 20, { direction: -1, onlyEnd: false })).toEqual({ startSec: 3.9, endSec: 5.9 })
})

test('only captions with more than two lines are split', () => {
  const fits = [cue(0, 2, 'one two\nthree four five'), cue(2, 4, 'one two')]
  // The same array must come back, not an equal one, because `fitToSafeArea` compares identity to
  // decide whether anything has to be stored. The first text is too wide for 7 characters, but its
  // own line break protects it.
  expect(reflowCues(fits, 7, (text) => text.length)).toBe(fits)
})

test('a caption that is partly outside is moved back by the shortest distance', () => {
  const style = { ...captionPresets.outline, offsetXPercent: 0.4, offsetYPercent: 0.2 }
  const { offsetXPercent, offsetYPercent } = fitCaptionBox(style, safeArea('full', 16 / 9))
  expect([offsetXPercent, offsetYPercent]).toEqual([0.046, 0.01])
})
