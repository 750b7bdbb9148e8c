/*
 * Tries the ways out of an editor with an unsaved draft, using a real router and the browser's own
 * history. openEditor resets the shared text and save, builds the routes and waits until the name
 * field has the focus, so that what a test types becomes the draft. The guard in Editor counts any
 * text as a draft and save as the running save. Tests then navigate, press Escape or close the
 * tab, and compare the address, the question and the text.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { defineComponent, h, ref } from 'vue'
import { createRouter, createWebHistory, RouterView } from 'vue-router'
import { leaveDrafts, useDraftGuard } from '../core/navigation/draft-guard.ts'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import DraftQuestion from './DraftQuestion.vue'
import KestovaModal from './KestovaModal.vue'

let unmount = () => {}
afterEach(() => unmount())

const text = ref('')
const save = ref<Promise<unknown>>()

const onInput = ({ target }: Event) => (text.value = (target as HTMLInputElement).value)

/** An editor in a dialog on its own page. */
const Editor = defineComponent(() => {
  const isOpen = ref(true)
  const guard = useDraftGuard({ isDirty: () => text.value !== '', saving: () => save.value })
  // The dialog doesn't close by itself: isOpen changes only when the guard runs this callback.
  const close = () => guard.leave(() => (isOpen.value = false))
  return () => [
    h(KestovaModal, { visible: isOpen.value, title: 'Name it', 'onUpdate:visible': close }, () =>
      h('input', { 'aria-label': 'Name', autofocus: true, value: text.value, onInput }),
    ),
    h(DraftQuestion, { guard }),
  ]
})

async function openEditor() {
  await page.viewport(1280, 800)
  text.value = ''
  save.value = undefined
  // The route refuses to be entered, so its component isn't shown and the address stays that of
  // the editor.
  const settings = { path: '/settings', component: Editor, beforeEnter: () => false }
  const router = createRouter({
    history: createWebHistory(),
    routes: [
      { path: '/list', component: { render: () => h('h1', 'List') } },
      { path: '/editor/:id', name: 'editor', component: Editor },
      { ...settings, meta: { access: 'anyone', opensSettings: true } },
    ],
  })
  // Puts the list behind the editor in the history, so that a step back has somewhere to go.
  await router.push('/list')
  await router.push('/editor/1')
  const shown = mount(RouterView, { attachTo: document.body, global: { plugins: [router, testI18n()] } })
  unmount = () => shown.unmount()
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus()
  return router
}

const question = () => page.getByRole('dialog', { name: 'Discard this draft?' })
const editor = () => page.getByRole('dialog', { name: 'Name it' })
const addressIs = (path: string) => vi.waitFor(() => expect(location.pathname).toBe(path))
/**
 * dispatchEvent returns false if a listener prevented the default, which is how a page has the
 * browser ask before closing.
 */
const closeTab = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
type Router = Awaited<ReturnType<typeof openEditor>>

/** Browsers step back only a moment after they are told to. */
const stepBack = () =>
  new Promise((gone) => {
    // Listens before the step is taken, and resolves once the address has changed.
    window.addEventListener('popstate', gone, { once: true })
    history.back()
  })

test.each<[string, (router: Router) => unknown, string, 'back' | 'forward']>([
  ['a step back', stepBack, '/list', 'forward'],
  ['a link', (router) => router.push('/list'), '/list', 'back'],
  ['what ends all drafts', (router) => leaveDrafts(() => router.push('/list')), '/list', 'back'],
  ['another address of the same page', (router) => router.push('/editor/2'), '/editor/2', 'back'],
])('%s asks whether to discard the draft, and Escape stays on the page', async (_case, go, target, way) => {
  const router = await openEditor()
  await userEvent.keyboard('Clutch')
  // The second attempt is made while the question is still open, and must neither get through nor
  // take the question away.
  for (const _ of ['once', 'twice']) {
    await go(router)
    await expect.element(question()).toBeVisible()
    // Has to wait, because a step back changes the address before the router can restore it.
    await addressIs('/editor/1')
  }
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(question().query()).toBeNull())
  expect([location.pathname, text.value]).toEqual(['/editor/1', 'Clutch'])

  await go(router)
  await question().getByRole('button', { name: 'Discard' }).click()
  await addressIs(target)
  // The router keeps the neighbouring addresses in the history state. After a step back the editor
  // lies ahead, after the other ways it lies behind.
  expect(history.state[way]).toBe('/editor/1') // leads back to the editor
})

test('Escape in an editor asks whether to discard the draft, and Escape again keeps it', async () => {
  await openEditor()
  await userEvent.keyboard('Clutch{Escape}')
  await expect.element(question()).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus()
  // The exclamation mark is added to the kept draft, which gives the "Clutch!" expected below.
  await userEvent.keyboard('!{Escape}')
  await question().getByRole('button', { name: 'Discard' }).click()
  await vi.waitFor(() => expect(editor().query()).toBeNull())
  expect(text.value).toBe('Clutch!')
})

test('other query parameters and opening the settings do not ask about the draft', async () => {
  const router = await openEditor()
  await userEvent.keyboard('Clutch')
  await router.push('/editor/1?tab=art')
  await router.push('/settings')
  // The query has changed, so the first navigation went through, and the settings left it as it
  // was.
  expect([location.search, question().query()]).toEqual(['?tab=art', null])
})

test('leaving waits for a running save, and asks only about what is still unsaved', async () => {
  const router = await openEditor()
  await userEvent.keyboard('Clutch')
  const answers: (() => void)[] = []
  // The save runs until the test calls answers[0], and then removes itself from the ref.
  save.value = new Promise<void>((answer) => answers.push(answer)).then(() => (save.value = undefined))
  await router.push('/list')
  // The navigation is held back here, but without a question while the save is running.
  expect([location.pathname, question().query()]).toEqual(['/editor/1', null])
  // Nothing is unsaved by the time the save ends, so the editor is left without a question.
  text.value = ''
  answers[0]?.()
  await addressIs('/list')
})

test('the browser asks before it closes a tab with a draft', async () => {
  await openEditor()
  expect(closeTab()).toBe(true)
  await userEvent.keyboard('Clutch')
  expect(closeTab()).toBe(false)
})

test('a draft that was discarded, but then edited again, is asked about again', async () => {
  const router = await openEditor()
  await userEvent.keyboard('Clutch')
  // There is nowhere to go after this question, so Discard leaves the editor open with its text.
  leaveDrafts(() => {}) // as if the player stayed because of another draft
  await question().getByRole('button', { name: 'Discard' }).click()
  await vi.waitFor(() => expect(question().query()).toBeNull())
  await page.getByRole('textbox', { name: 'Name' }).fill('Clutch or kick')
  void router.push('/list')
  await expect.element(question()).toBeVisible()
})
