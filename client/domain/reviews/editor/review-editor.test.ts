/*
 * Drives the mounted review editor through its buttons and keys, against a fake service, in cases
 * where the stored review and the draft drift apart: other windows, lost answers, failed lookups,
 * a shutdown. `open` sets up service, session and window, and tests may swap answers afterwards to
 * play a change on the other side. Since loading and saving are asynchronous, the steps wait for a
 * visible sign, such as an enabled button, before going on.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ReviewEditorWindow from './ReviewEditorWindow.vue'

const saltmere = { externalGameId: 'g1', name: 'Saltmere', source: 'STANDALONE', platforms: [] }
const review = {
  ratingId: 'r1',
  rating: 4,
  comment: 'Salty',
  playedOn: 'STEAM',
  createdAt: '2026-03-01T12:00:00Z',
  user: { userId: 'me', displayName: 'me' },
  externalGame: saltmere,
}
const OWN = 'GET /api/ratings/external-game/g1/current-user'
const READ = 'GET /api/ratings/slug/r1'
const SAVE = 'PATCH /api/ratings/r1'

/**
 * Searches the whole document, not the wrapper, and gives null while a part isn't rendered. With
 * `?.`, a check for `false` therefore waits for the part to appear, too.
 */
const part = (name: string) => document.querySelector<HTMLElement>(`[data-testid="review-editor-${name}"]`)
const isLocked = () => part('stars')?.getAttribute('aria-disabled') === 'true'
const title = () => document.querySelector('[role="dialog"] h2')?.textContent

async function playOn(shop: string) {
  part('played-on')?.click()
  // The options show up some time after the click, so this waits for one with exactly this text.
  const option = await vi.waitUntil(() =>
    [...document.querySelectorAll<HTMLElement>('[role="option"]')].find(({ textContent }) => textContent === shop),
  )
  option.click()
}

/** The editor, opened for this game. */
function open(answers: Parameters<typeof fakeService>[0]) {
  // A test's own answers come last and can replace the game's.
  const service = fakeService({ 'GET /api/games/external/g1': saltmere, ...answers })
  setActivePinia(createPinia())
  useAuthenticationStore().token = 'token'
  const editor = mount(ReviewEditorWindow, {
    attachTo: document.body,
    props: { game: saltmere },
    global: { plugins: [testI18n()] },
  })
  return { service, editor }
}

test('a game that is reviewed opens its review, and a change keeps what another window has made of it', async () => {
  const changed = { ...review, comment: 'Saltier' }
  // The read before saving finds a newer text than the one opened.
  const { service, editor } = open({ [OWN]: review, [READ]: changed, [SAVE]: { ...changed, playedOn: null } })
  await vi.waitFor(() => expect(part('stars')?.getAttribute('aria-valuenow')).toBe('4'))
  expect([title(), part('save')?.hasAttribute('disabled')]).toEqual(['Edit review', true])
  await playOn('Not sold in a store')
  await vi.waitFor(() => expect(part('save')?.hasAttribute('disabled')).toBe(false))
  part('save')?.click()
  await vi.waitFor(() => expect(editor.emitted('saved')).toHaveLength(1))
  const { body } = service.calls.find(({ name }) => name === SAVE) ?? {}
  // The untouched text follows the other window; leaving the shop goes out as null.
  expect(JSON.parse(String(body))).toEqual({ rating: 4, comment: 'Saltier', playedOn: null })
})

test('a change that may be stored, though its answer was lost, can be taken back', async () => {
  const { service, editor } = open({ [OWN]: review, [READ]: { ...review, rating: 5 }, [SAVE]: 502 })
  await vi.waitFor(() => expect(part('stars')?.getAttribute('aria-valuenow')).toBe('4'))
  // The wait asks for 0 calls before the first key and 2 before the second, as a lost answer
  // doubles the first save.
  for (const [tries, key] of ['ArrowRight', 'ArrowLeft'].entries()) {
    // Each is sent once more when its answer is lost.
    await vi.waitFor(() => expect([service.count(SAVE), isLocked()]).toEqual([2 * tries, false]))
    part('stars')?.dispatchEvent(new KeyboardEvent('keydown', { key }))
    await vi.waitFor(() => expect(part('save')?.hasAttribute('disabled')).toBe(false))
    part('save')?.click()
  }
  // This takes effect for the second save, which reads the review first and sends its change only
  // after that.
  service.answers[SAVE] = review
  await vi.waitFor(() => expect(editor.emitted('saved')).toHaveLength(1))
  const { body } = service.calls.findLast(({ name }) => name === SAVE) ?? {}
  expect(JSON.parse(String(body))).toMatchObject({ rating: 4 })
})

test('a review that another window has deleted can be posted again', async () => {
  const { service, editor } = open({ [OWN]: review, 'POST /api/ratings': { ...review, ratingId: 'r2' } })
  await vi.waitFor(() => expect(part('stars')?.getAttribute('aria-valuenow')).toBe('4'))
  part('stars')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight' }))
  // Posting looks for an own review once more; with the old answer it would find `r1` and go back
  // to changing it.
  service.answers[OWN] = 404
  for (const name of ['save', 'post']) {
    await vi.waitFor(() => expect(part(name)?.hasAttribute('disabled')).toBe(false))
    part(name)?.click()
  }
  await vi.waitFor(() => expect(editor.emitted('posted')).toHaveLength(1))
  const { body } = service.calls.find(({ name }) => name === 'POST /api/ratings') ?? {}
  expect(JSON.parse(String(body))).toMatchObject({ rating: 5, comment: 'Salty' })
})

test('a review that turns up on posting is changed, with the words just written', async () => {
  let isKnown = false
  // Fails while the editor opens and finds the review only when posting looks again.
  const { service, editor } = open({ [OWN]: () => (isKnown ? review : 500), [SAVE]: review })
  await vi.waitFor(() => expect(part('stars')?.getAttribute('aria-disabled')).toBe('false'))
  isKnown = true
  part('stars')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight' }))
  await vi.waitFor(() => expect(part('post')?.hasAttribute('disabled')).toBe(false))
  part('post')?.click()
  await vi.waitFor(() => expect(title()).toBe('Edit review'))
  // One star comes from the key press; the stored review has 4.
  expect([part('stars')?.getAttribute('aria-valuenow'), service.count('POST /api/ratings')]).toEqual(['1', 0])
  expect(editor.emitted('posted')).toBeUndefined()
})

test('a review that was begun when the machine shut down keeps its shop', async () => {
  const { editor } = open({})
  await vi.waitFor(() => expect(part('stars')?.getAttribute('aria-disabled')).toBe('false'))
  part('stars')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'End' }))
  await playOn('Xbox')
  await vi.waitFor(() => expect(part('game')?.textContent).toContain('Xbox'))
  // Copied before the unmount and put back afterwards, so that nothing the closing does to these
  // entries counts, as when the machine goes down.
  const kept = { ...sessionStorage }
  editor.unmount()
  Object.assign(sessionStorage, kept)
  open({})
  await vi.waitFor(() => expect(part('game')?.textContent).toContain('Xbox'))
  expect(part('stars')?.getAttribute('aria-valuenow')).toBe('5')
})
