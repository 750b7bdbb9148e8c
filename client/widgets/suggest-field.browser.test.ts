/*
 * Tests a suggestion field inside a form inside a dialog, because all three react to Enter or
 * Escape and only one of them may do so at a time. The field's searches are promises that stay
 * open until a test settles them, so each test decides in which order answers arrive. Text, dialog
 * state, searches and mocks are shared by the tests and reset before each one.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaModal from './KestovaModal.vue'
import KestovaSuggestField from './KestovaSuggestField.vue'

const option = (label: string) => ({ value: label, label })
type Option = ReturnType<typeof option>

const text = ref('')
const isOpen = ref(true)
const chosen = vi.fn<(option: Option) => void>()
/**
 * Without preventDefault the browser would really submit the form and leave the test page.
 */
const submitted = vi.fn<(event: Event) => void>((event) => event.preventDefault())
/**
 * Holds every search in the order asked, with the functions that settle it: `searches[0]` is the
 * oldest.
 */
let searches: { text: string; found: (options: Option[]) => void; failed: (error: Error) => void }[] = []
const find = (asked: string) =>
  new Promise<Option[]>((found, failed) => void searches.push({ text: asked, found, failed }))
/**
 * Compares the whole list, so a search too many fails as well as a missing one.
 */
const searchesAre = (...texts: string[]) => vi.waitFor(() => expect(searches.map((each) => each.text)).toEqual(texts))

let unmount = () => {}
beforeEach(() => {
  text.value = ''
  isOpen.value = true
  searches = []
  // Clears the recorded calls but keeps the implementations, so `submitted` still prevents the
  // real submit.
  vi.clearAllMocks()
})
afterEach(() => unmount())

function show(props = {}) {
  // The refs are read while rendering, so a change to the text or the dialog state draws
  // everything again with the new values.
  const field = () =>
    h(KestovaSuggestField<Option>, {
      label: 'Game',
      find,
      modelValue: text.value,
      'onUpdate:modelValue': (next: string) => (text.value = next),
      onChoose: chosen,
      ...props,
    })
  const render = () =>
    h(
      KestovaModal,
      { visible: isOpen.value, 'onUpdate:visible': (next: boolean) => (isOpen.value = next), title: 'Claim a game' },
      () => h('form', { onSubmit: submitted }, [field()]),
    )
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  unmount = () => shown.unmount()
  return page.getByRole('combobox', { name: 'Game' })
}
const options = page.getByRole('option')

test('only results for the current text are offered, and Escape closes only the list', async () => {
  const field = show()
  await userEvent.fill(field, 'ho')
  await searchesAre('ho')
  await userEvent.fill(field, 'hol')
  await searchesAre('ho', 'hol')
  // The answers arrive in reverse order. The late one for "ho" must not replace the two options
  // for "hol".
  searches[1]?.found([option('Hollow Reach'), option('Holdfast')])
  searches[0]?.found([option('Horizon')])
  await expect.element(options.first()).toHaveTextContent('Hollow Reach')
  expect(options.elements()).toHaveLength(2)

  await userEvent.keyboard('{Escape}')
  await expect.element(options).not.toBeInTheDocument()
  // The first Escape was used up by the list and didn't reach the dialog.
  expect(isOpen.value).toBe(true)
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(options.first()).toBeVisible()
  const enter = { key: 'Enter', bubbles: true, cancelable: true }
  // While an input method composes text, Enter confirms that text and must choose nothing.
  // Browsers report this either with `isComposing` or with the key code 229, so both are tried.
  field.element().dispatchEvent(new KeyboardEvent('keydown', { ...enter, isComposing: true }))
  field.element().dispatchEvent(new KeyboardEvent('keydown', { ...enter, keyCode: 229 }))
  expect(chosen).not.toHaveBeenCalled()
  // With two options, ArrowUp ends on the last one, "Holdfast".
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(chosen.mock.calls).toEqual([[option('Holdfast')]])
  // The Enter that chooses an option must not also submit the form around the field.
  expect(submitted).not.toHaveBeenCalled()
})

test('a failed search can be repeated by keyboard alone, and by typing its text again', async () => {
  const field = show()
  await userEvent.fill(field, 'hol')
  await searchesAre('hol')
  searches[0]?.failed(new Error('offline'))
  await expect.element(options).toHaveTextContent('Try again')
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await searchesAre('hol', 'hol')
  searches[1]?.found([])
  await expect.element(page.getByRole('status')).toHaveTextContent('No matches for “hol”')
  // Emptying the field first makes the same text a new input, which has to search a third time.
  await userEvent.clear(field)
  await userEvent.fill(field, 'hol')
  await searchesAre('hol', 'hol', 'hol')
})

test('in a search box, Enter sends the text until an arrow key has highlighted a suggestion', async () => {
  const field = show({ freeText: true, minLength: 2, beforehand: [option('clutch')] })
  await userEvent.click(field)
  await expect.element(options).toHaveTextContent('clutch')
  await userEvent.keyboard('ho')
  // The list holds no search for "h" alone, which is shorter than `minLength`.
  await searchesAre('ho')
  searches[0]?.found([option('Hollow Reach')])
  await expect.element(options).toHaveTextContent('Hollow Reach')
  await userEvent.keyboard('{Enter}')
  expect(submitted).toHaveBeenCalledOnce()
  await expect.element(options).not.toBeInTheDocument()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(options).toBeVisible()
  // The list was opened again by the ArrowDown before; this one highlights the suggestion, so that
  // Enter chooses it instead of submitting.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(chosen.mock.calls).toEqual([[option('Hollow Reach')]])
})
