/*
 * Checks in a real browser which clicks and keys count as an answer to the dialog. Both tests
 * start with openQuestion, which empties the shared answers, mounts the dialog next to a button
 * that asks, and leaves that button exactly where Delete is. They then click or type and compare
 * what answer has collected. An answer also closes the dialog, because it writes to the same
 * isAsking that the button sets.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import ConfirmDialog from './ConfirmDialog.vue'

let unmount = () => {}
afterEach(() => unmount())

const isAsking = ref(false)
const answers: string[] = []
function answer(given: string) {
  answers.push(given)
  isAsking.value = false
}
const question = () => page.getByRole('dialog', { name: 'Delete the review?' })
const deletion = () => question().getByRole('button', { name: 'Delete' })

/**
 * Opens the question. Then puts the button that asks where the question has its answer, so that a double click could
 * hit both.
 */
async function openQuestion(width: number, height: number) {
  await page.viewport(width, height)
  answers.length = 0
  isAsking.value = true
  const place = ref({})
  const shown = mount(
    () => [
      h('button', { style: { position: 'fixed', ...place.value }, onClick: () => (isAsking.value = true) }, 'Ask'),
      h(ConfirmDialog, {
        modelValue: isAsking.value,
        title: 'Delete the review?',
        confirmLabel: 'Delete',
        onConfirm: () => answer('yes'),
        onCancel: () => answer('no'),
      }),
    ],
    { attachTo: document.body, global: { plugins: [testI18n()] } },
  )
  unmount = () => shown.unmount()
  await userEvent.hover(deletion()) // waits until it has stopped moving
  const { left, top, width: wide, height: high } = deletion().element().getBoundingClientRect()
  place.value = { left: `${left}px`, top: `${top}px`, width: `${wide}px`, height: `${high}px` }
}

test.each([
  ['window', 1280, 800],
  ['phone', 390, 844],
])('the second click of a double click does not answer the question in a %s', async (_, width, height) => {
  await openQuestion(width, height)
  // Closes the dialog without an answer, so that the button can be clicked and answers is still
  // empty.
  isAsking.value = false
  await vi.waitFor(() => expect(question().query()).toBeNull())

  // The first click opens the dialog over the button, so the second one lands where Delete is by
  // then.
  await userEvent.dblClick(page.getByRole('button', { name: 'Ask' }), { delay: 400 })
  await expect.element(question()).toBeVisible()
  expect(answers).toEqual([])
  await new Promise((passed) => setTimeout(passed, 600)) // so that the next click isn't part of the double click
  await deletion().click()
  expect(answers).toEqual(['yes'])
})

test('Escape answers no, even after a click beside the question', async () => {
  await openQuestion(1280, 800)
  // Takes the focus out of the dialog, as the next line confirms, so Escape has to work from the
  // body. Without force, the click would wait for the body to be uncovered.
  await userEvent.click(document.body, { position: { x: 20, y: 20 }, force: true })
  expect(document.activeElement).toBe(document.body)
  await userEvent.keyboard('{Escape}')
  expect(answers).toEqual(['no'])
})
