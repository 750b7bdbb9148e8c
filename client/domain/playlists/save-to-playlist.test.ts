/*
 * Opens the sheet that saves a game to playlists and clicks through it against a fake service. The
 * tests follow what a row shows (ticked, busy or disabled), which requests go out and whether
 * 'saved' is emitted. They cover quick clicks, a change of mind, full and locked playlists, lost
 * answers and a repeated creation. The helpers search the whole document, and `open` returns only
 * once there are rows to click.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import SaveToPlaylistModal from './SaveToPlaylistModal.vue'

const playlist = {
  title: 'Cosy',
  coverImageLink: null,
  private: false,
  locked: false,
  itemCount: 3,
  containsGame: false,
}
const ADD = 'POST /api/playlists/p1/items/add'

/**
 * Searches anew at each call, so it sees the rows as they are after the latest rendering.
 */
const rows = () => [...document.querySelectorAll<HTMLElement>('[role="checkbox"]')]
const firstRow = (attribute: string) => rows()[0]?.getAttribute(attribute)

/**
 * The text must match exactly. Without such a button nothing is clicked, and the wait that follows
 * fails.
 */
const press = (text: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent?.trim() === text)?.click()

/** The sheet, opened for one game. */
async function open(playlists: readonly object[], answers: Parameters<typeof fakeService>[0] = {}) {
  const service = fakeService({ 'GET /api/playlists/my?externalGameId=g1': playlists, ...answers })
  const sheet = mount(SaveToPlaylistModal, {
    attachTo: document.body,
    props: { modelValue: true, gameTitle: 'Saltmere', externalGameId: 'g1' },
    global: { plugins: [createPinia(), testI18n()] },
  })
  await vi.waitUntil(() => rows().length > 0)
  return { service, sheet }
}

test('playlists are ticked in quick succession, and what they save while the sheet closes still counts', async () => {
  const { sheet } = await open([
    { ...playlist, playlistId: 'p1' },
    { ...playlist, playlistId: 'p2' },
  ])
  const calls: ((response: Response) => void)[] = []
  // Replaced only after `open`, which still needs the fake service for the list. From here on,
  // requests hang until the test answers them.
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => calls.push(resolve)))
  for (const row of rows()) row.click()
  await sheet.setProps({ modelValue: false })
  // Both saves are out and the sheet is closed, but nothing is reported before they are answered.
  // Then two playlists make one 'saved', as it is about the game.
  expect([calls.length, sheet.emitted('saved')]).toEqual([2, undefined])
  for (const answer of calls) answer(Response.json({}))
  await vi.waitFor(() => expect(sheet.emitted('saved')).toEqual([[{ externalGameId: 'g1' }]]))
})

test('a game that is taken out again was not saved', async () => {
  const remove = 'DELETE /api/playlists/p1/items/remove?externalGameId=g1'
  const { service, sheet } = await open([{ ...playlist, playlistId: 'p1' }], { [ADD]: {}, [remove]: {} })
  for (const state of ['true', 'false']) {
    rows()[0]?.click()
    await vi.waitFor(() => expect(firstRow('aria-checked')).toBe(state))
    // The tick alone does not show that the request is over, so the second click waits until the
    // row is no longer busy.
    await vi.waitFor(() => expect(firstRow('aria-busy')).toBeNull())
  }
  await sheet.setProps({ modelValue: false })
  // Lets pending promises finish first, so that a late 'saved' would be noticed.
  await new Promise((done) => setTimeout(done))
  expect([service.count(ADD), service.count(remove), sheet.emitted('saved')]).toEqual([1, 1, undefined])
})

test('a full playlist takes no game, but gives one up; a closed one is not offered', async () => {
  await open([
    { ...playlist, playlistId: 'p1', itemCount: 300 },
    { ...playlist, playlistId: 'p2', itemCount: 300, containsGame: true },
    { ...playlist, playlistId: 'p3', locked: true },
  ])
  // Three playlists give two rows, as the locked one has none. Both are full at 300, but the
  // second has the game and can still be unticked.
  expect(rows().map((row) => row.hasAttribute('disabled'))).toEqual([true, false])
})

test('a playlist that has become full is not said to have the game, though its first answer was lost', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The first try gets 504 and the second 409. The list still says that the game is not in there,
  // so the row must end up unticked.
  const statuses = [504, 409]
  await open([{ ...playlist, playlistId: 'p1' }], { [ADD]: () => statuses.shift() ?? 500 })
  rows()[0]?.click()
  await vi.waitFor(() => expect(statuses).toEqual([]))
  await vi.waitFor(() => expect(firstRow('aria-busy')).toBeNull())
  expect(firstRow('aria-checked')).toBe('false')
})

test('what the service did counts, though its answer was lost, and a playlist is made once', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const keys: unknown[] = []
  const mine = 'GET /api/playlists/my?externalGameId=g1'
  const { service, sheet } = await open([{ ...playlist, playlistId: 'p1' }], {
    'POST /api/playlists': ({ headers }) => {
      keys.push(new Headers(headers).get('idempotency-key'))
      return { playlistId: 'p2', title: 'Later', items: [], user: { userId: 'me', displayName: 'me' } }
    },
  })
  // From now on the list says that the game is in. No answer is set up for adding it, so the tick
  // has to come from reading the list again.
  service.answers[mine] = [{ ...playlist, playlistId: 'p1', containsGame: true }]
  rows()[0]?.click()
  await vi.waitFor(() => expect(firstRow('aria-checked')).toBe('true'))

  press('Create New Playlist')
  await vi.waitFor(() => expect(document.querySelector('form input')).not.toBeNull())
  const field = document.querySelector<HTMLInputElement>('form input')!
  field.value = 'Later'
  // Setting the value in code fires no event, and the form only learns of the text through one.
  field.dispatchEvent(new Event('input'))
  await sheet.vm.$nextTick()
  for (const count of [1, 2]) {
    press('Create Playlist')
    await vi.waitFor(() => expect(keys).toHaveLength(count))
    // The button must be idle again before it is pressed a second time.
    await vi.waitFor(() => expect(document.querySelector('form [aria-busy="true"]')).toBeNull())
  }
  // Two requests with one key, by which the service can tell that they mean the same playlist.
  expect(new Set(keys).size).toBe(1)
  sheet.unmount()
})
