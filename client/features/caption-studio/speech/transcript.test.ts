/*
 * Mounts the transcript and checks what it emits when typing ends, what an open line shows after
 * its cue has changed, and how little is drawn again during playback. The cases about typing share
 * a helper that leaves text in the first line without confirming it. Each case then leaves the
 * line in its own way, and the emitted events are compared.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { testI18n } from '../../../test/i18n.ts'
import CaptionTranscript from './CaptionTranscript.vue'

const lines = [
  { startSec: 0, endSec: 2, text: 'Push' },
  { startSec: 2, endSec: 4, text: 'Hold' },
]

/** Types into the first line of a transcript. */
async function typeInto() {
  const transcript = mount(CaptionTranscript, {
    props: { cues: lines, selectedIndex: 0, editable: true, autoScroll: false, activeIndex: undefined },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  const field = transcript.get('textarea')
  await field.setValue('Push now ')
  // `isComposing` is true while an input method still handles the key, so such an Enter must not
  // commit the line.
  const press = (key: string, isComposing = false) => field.trigger('keydown', { key, isComposing })
  return { transcript, press }
}
type Typed = Awaited<ReturnType<typeof typeInto>>

/**
 * The text is kept together with the cue itself, not its index, and without the space typed at its
 * end.
 */
const kept = { keep: [[lines[0], 'Push now']] }
test.each<[string, leave: (typed: Typed) => unknown, events: object]>([
  ['another line is chosen', ({ transcript }) => transcript.setProps({ selectedIndex: 1 }), kept],
  ['the captions are locked', ({ transcript }) => transcript.setProps({ editable: false }), kept],
  ['the panel is folded', ({ transcript }) => transcript.unmount(), kept],
  ['Enter is pressed', ({ press }) => press('Enter'), { commit: [[0, 'Push now']] }],
  ['Enter chooses a suggested word', ({ press }) => press('Enter', true), {}],
  ['Escape is pressed', ({ press }) => press('Escape'), { close: [[]] }],
])('what was typed when %s', async (_case, leave, events) => {
  const typed = await typeInto()
  await leave(typed)
  const { keep, commit, close } = typed.transcript.emitted()
  // `toEqual` ignores undefined properties, so an expected object names only the events that must
  // occur, and an unexpected one still fails.
  expect({ keep, commit, close }).toEqual(events)
})

test('a line that is split while it is open shows the remaining text', async () => {
  const { transcript } = await typeInto()
  await transcript.get('textarea').setValue('Push')
  await transcript.setProps({ cues: [{ startSec: 0, endSec: 1, text: 'Pu' }, ...lines.slice(1)] })
  expect(transcript.get('textarea').element.value).toBe('Pu')
  await transcript.setProps({ selectedIndex: 1 })
  // The field followed the cue to 'Pu', so leaving it must not bring back the longer text.
  expect(transcript.emitted('keep')).toBeUndefined()
})

test('while the clip plays, only the lines that begin or end are drawn again', async () => {
  const drawn: number[] = []
  const cues = Array.from({ length: 100 }, (_, sec) => ({
    startSec: sec,
    endSec: sec + 1,
    get text() {
      drawn.push(sec)
      return `Line ${sec}`
    },
  }))
  const transcript = mount(CaptionTranscript, {
    props: { cues, selectedIndex: undefined, editable: true, autoScroll: true, activeIndex: 7 },
    global: { plugins: [testI18n()] },
  })
  // Drops the reads of the first drawing, so that only those caused by the new index count.
  drawn.length = 0
  await transcript.setProps({ activeIndex: 8 })
  expect([transcript.get('[aria-current]').text(), drawn]).toEqual(['0:08Line 8', [7, 8]])
})
