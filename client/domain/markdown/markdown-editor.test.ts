/*
 * Mounts the editor in a small parent that feeds each new text back to it, as `v-model` would, and
 * drives it by its buttons and by paste events. The tests hold uploads open by hand, so the text
 * can be looked at between the start of an upload and its end.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { testI18n } from '../../test/i18n.ts'
import KestovaMarkdownEditor from './KestovaMarkdownEditor.vue'

function openEditor(text: string, uploadFn?: (file: File) => Promise<string>) {
  const value = ref(text)
  // The text has to come back as a prop, so each edit starts from what the one before left.
  const render = () =>
    h(KestovaMarkdownEditor, {
      uploadFn,
      modelValue: value.value,
      'onUpdate:modelValue': (next: string) => (value.value = next),
    })
  const editor = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  const area = editor.get('textarea')
  return { editor, area, value, paste: (...files: File[]) => area.trigger('paste', { clipboardData: { files } }) }
}
const picture = (name: string, type = 'image/png') => new File(['picture'], name, { type })

// The columns are the button, where the selection starts, the new text, and what follows the
// caret. With nothing selected at 6, Bold leaves the caret between its two pairs of stars.
test.each([
  ['Bold', 6, 'a word****', '**'],
  ['Heading 1', 2, 'a # word\n', '\n'],
  ['Link', 2, 'a [word](url)', '](url)'],
])('%s wraps what is selected and leaves the caret behind it', async (name, selectedFrom, text, behindCaret) => {
  const { editor, area, value } = openEditor('a word')
  area.element.setSelectionRange(selectedFrom, 6)
  await editor.get(`[aria-label="${name}"]`).trigger('click')
  await nextTick()
  expect(value.value).toBe(text)
  expect(text.slice(area.element.selectionStart)).toBe(behindCaret)
})

test('pictures are stored one by one, while the player writes on', async () => {
  // Keeps the ends of each upload's promise, so the test decides when it succeeds or fails.
  const stored: { file: string; done: (url: string) => void; fail: () => void }[] = []
  const { value, paste } = openEditor(
    'Look: ',
    ({ name }) => new Promise((done, fail) => stored.push({ file: name, done, fail: () => fail(new Error('full')) })),
  )
  const errors: (string | undefined)[] = []
  toastBus.add.on(({ detail }) => void errors.push(detail))
  await paste(
    picture('a.png'),
    picture('drawing.svg', 'image/svg+xml'),
    picture('b.png'),
    picture('c.txt', 'text/plain'),
  )
  // Only `a.png` has a placeholder yet, as the next file waits until this one is done.
  expect(value.value).toMatch(/^Look: !\[Uploading a\.png \w+\.\.\.\]\(pending\)$/)

  // The upload must change the text as it is now; putting back the text from its start would lose
  // these words.
  value.value += ' and more'
  await nextTick()
  // `$&` stands for the match in a replacement string, so this address survives only if it is
  // inserted literally.
  stored[0]?.done('/stored/$&.png')
  await vi.waitFor(() => expect(stored.map(({ file }) => file)).toEqual(['a.png', 'b.png']))
  stored[1]?.fail()
  // One error is for the SVG and one for the failed `b.png`; the text file is passed over without
  // a word.
  await vi.waitFor(() => expect(errors).toHaveLength(2))
  expect(value.value).toBe('Look: ![a.png](/stored/$&.png) and more')
})

test('text is pasted as ever', async () => {
  const { area } = openEditor('')
  // Unless the event can be cancelled, `defaultPrevented` stays false whatever the editor does.
  const event = new Event('paste', { cancelable: true })
  area.element.dispatchEvent(Object.assign(event, { clipboardData: { files: [] } }))
  expect(event.defaultPrevented).toBe(false)
})
