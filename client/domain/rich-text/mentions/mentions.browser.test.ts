/*
 * Runs the mention list inside a modal in a real browser, at a wide and a narrow width. The test
 * types a mention, closes the list with Escape, brings it back by moving the caret and picks a
 * name by keyboard. The small screen component holds the text and passes the field, the text and
 * the chosen change between textarea and list.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { defineComponent, h, ref, shallowRef } from 'vue'
import '../../../style.css'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import KestovaModal from '../../../widgets/KestovaModal.vue'
import MentionAutocomplete from './MentionAutocomplete.vue'

/**
 * Does nothing until a test has mounted something, so the clean-up also works when a test fails
 * before that.
 */
let unmount = () => {}
afterEach(() => unmount())

/**
 * "J. Okta" has a dot and a space and can't be mentioned, which is why two of the three are
 * offered.
 */
const users = ['okto_9', 'J. Okta', 'okra'].map((displayName) => ({ userId: displayName, displayName }))

test.each([1280, 390])('people are offered in a dialog, which outlives their list, %i px wide', async (width) => {
  await page.viewport(width, 800)
  fakeService({ 'GET /api/search/global?query=ok': { users, posts: [], playlists: [], reviews: [], hashtags: [] } })
  const text = ref('')
  const Screen = defineComponent(() => {
    // Null during the first render. Vue sets it once the textarea exists, and that change renders
    // again and hands the field to the list.
    const field = shallowRef<HTMLTextAreaElement | null>(null)
    const isOpen = ref(true)
    return () =>
      h(
        KestovaModal,
        { visible: isOpen.value, 'onUpdate:visible': (next: boolean) => (isOpen.value = next), title: 'Talk' },
        () => [
          h('textarea', {
            ref: field,
            value: text.value,
            onInput: (event: Event) => (text.value = (event.target as HTMLTextAreaElement).value),
          }),
          h(MentionAutocomplete, {
            input: field.value,
            text: text.value,
            onSelect: (change: { text: string }) => (text.value = change.text),
          }),
        ],
      )
  })
  const shown = mount(Screen, { attachTo: document.body, global: { plugins: [testI18n(), createPinia()] } })
  unmount = () => shown.unmount()

  const field = page.getByRole('dialog').getByRole('textbox')
  await userEvent.type(field, 'hi @ok')
  await expect.element(page.getByRole('option')).toHaveLength(2)
  // Escape may close the list only; the dialog around it has to stay.
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
  await expect.element(page.getByRole('dialog')).toBeVisible()

  // The caret ends where it began and the text is unchanged, so moving the caret is enough to open
  // the list again.
  await userEvent.keyboard('{ArrowLeft}{ArrowRight}')
  await expect.element(page.getByRole('option')).toHaveLength(2)
  // One step down goes from "okto_9" to "okra". The insertion adds the space, so "now" is typed
  // without one.
  await userEvent.keyboard('{ArrowDown}{Enter}now')
  await vi.waitFor(() => expect(text.value).toBe('hi @okra now'))
})
