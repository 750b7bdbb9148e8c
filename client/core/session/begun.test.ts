/*
 * Checks what becomes of an unfinished draft when editors close, players change, a day passes or
 * another tab acts. `open` signs a player in and starts an editor; one that is never closed leaves
 * its draft stored, as a shutdown would. Editors of a test share one window and one store, so a
 * sign-in also reaches those opened before.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { useAuthenticationStore } from './auth-store.ts'
import { useBegun } from './begun.ts'

const DAY_MS = 24 * 60 * 60_000

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

const signIn = (userId: string) => useAuthenticationStore().setCurrentUser({ userId, displayName: userId })

/** A player opens the editor, which goes by `close`, or with the whole program. */
function open(userId: string) {
  signIn(userId)
  // No component owns this editor, so the scope collects its watchers and listeners; stopping it
  // runs the `onScopeDispose` that gives the draft up.
  const scope = effectScope()
  const fields = reactive({ games: [{ name: '' }] })
  const begun = scope.run(() => useBegun('list', () => (fields.games[0]?.name ? fields : undefined)))!
  return {
    left: begun.take,
    giveUp: begun.forget,
    /** Answers the key with which the draft was posted. */
    async post(isMade = true) {
      let key = ''
      const send = async (requestKey: string) => {
        key = requestKey
        if (!isMade) throw new Error('the service is down')
      }
      // A failed send leaves the draft stored and in its place, as both are dropped only after an
      // answer. The key has been noted by then.
      await begun.post(send).catch(() => {})
      return key
    },
    close: () => scope.stop(),
    async write(name: string) {
      fields.games[0]!.name = name
      await nextTick()
    },
  }
}
const games = (name: string) => ({ games: [{ name }] })

/** What was stored meanwhile reaches the other tabs. */
async function tell(act: () => unknown) {
  const before = { ...localStorage }
  await act()
  for (const key of new Set([...Object.keys(before), ...Object.keys(localStorage)])) {
    const newValue = localStorage.getItem(key)
    // Browsers send this event only to other documents, so editors that share this window need it
    // by hand. A removed key gives null, which counts as posted; a value without content counts as
    // given up.
    if (newValue !== (before[key] ?? null)) window.dispatchEvent(new StorageEvent('storage', { key, newValue }))
  }
}

test('what was begun when the machine was shut down is there again, once, and for its player alone', async () => {
  await open('ann').write('Saltmere')
  const other = open('bo')
  expect(other.left()).toBeUndefined()
  other.close()
  const again = open('ann')
  expect([again.left(), again.left()]).toEqual([games('Saltmere'), undefined])
  again.close()
  expect(open('ann').left()).toBeUndefined()
})

test('a guest finds it after a reload, but the next guest on this machine does not', async () => {
  await open('').write('Saltmere')
  expect(open('').left()).toEqual(games('Saltmere'))
  sessionStorage.clear() // as in a new tab
  expect(open('').left()).toBeUndefined()
})

test('who signs in goes on with what they have begun in this tab as a guest', async () => {
  await open('').write('Saltmere')
  // The guest's editor is still open: on this sign-in its own watcher gives up the guest's place
  // and stores the text for ann, before `left` looks.
  expect(open('ann').left()).toEqual(games('Saltmere'))
  expect(open('').left()).toBeUndefined()
})

test('what a player has begun as a guest, and not opened again, is kept for them alone', async () => {
  await open('').write('Saltmere')
  signIn('ann')
  useAuthenticationStore().clearStore()
  expect(open('bo').left()).toBeUndefined()
  expect(open('ann').left()).toEqual(games('Saltmere'))
})

test('what an editor could not take, as it failed to load, still waits', async () => {
  await open('ann').write('Saltmere')
  // It took nothing, so it has no place to give up when it closes.
  open('ann').close()
  expect(open('ann').left()).toBeDefined()
})

test('a day later the player begins anew', async () => {
  await open('ann').write('Saltmere')
  // Exactly 86,400,000 ms is already too old, as the age must be less than that.
  vi.advanceTimersByTime(DAY_MS)
  expect(open('ann').left()).toBeUndefined()
})

test.each([
  ['goes because the session has ended', false],
  ['only goes once its player has signed in again', true],
])('an editor that %s leaves its draft', async (_when, isAgainHere) => {
  const editor = open('ann')
  await editor.write('Saltmere')
  useAuthenticationStore().clearStore()
  await editor.write('') // as stores are emptied
  // On this sign-in the emptied editor lets go of its place, so `giveUp` and `close` find nothing
  // to mark. Without it, they leave the storage alone because the player is gone.
  if (isAgainHere) signIn('ann')
  editor.giveUp()
  editor.close()
  expect(open('ann').left()).toEqual(games('Saltmere'))
})

test('a draft that is open in two tabs is one until it is changed, and neither tab loses it to the other', async () => {
  const first = open('ann')
  await first.write('Saltmere')
  const second = open('ann')
  await second.write(second.left()!.games[0]!.name)
  expect(await second.post(false)).toBe(await first.post(false))

  // The first tab hears that the shared draft has no content, which differs from its own text, and
  // stores that text under a new id.
  await tell(second.giveUp)
  expect(open('ann').left()).toEqual(games('Saltmere'))
  second.close()
  first.close()
  expect(open('ann').left()).toBeUndefined()
})

test('what is written after another tab has posted the draft is another one', async () => {
  const [first, second] = [open('ann'), open('ann')]
  await first.write('Saltmere')
  await second.write(second.left()!.games[0]!.name)
  let key = ''
  // The removed entry only marks the second editor's draft as posted; its next change gets a new
  // id, and so another key.
  await tell(async () => (key = await first.post()))
  await second.write('Saltmere and more')
  expect(await second.post()).not.toBe(key)
})

test('a draft that another tab could not post, and has emptied, is still kept here', async () => {
  const [first, second] = [open('ann'), open('ann')]
  await first.write('Saltmere')
  await second.write(second.left()!.games[0]!.name)
  await first.post(false)
  await tell(() => first.write(''))
  expect(open('ann').left()).toEqual(games('Saltmere'))
})

const keepAsBefore = (thing: string, userId: string, content: object) =>
  localStorage.setItem(`kestova.begun.${thing}`, JSON.stringify({ userId, keptAt: Date.now(), content }))

test('drafts of earlier versions are found in their places', async () => {
  keepAsBefore('list', 'ann', games('Saltmere'))
  keepAsBefore('comment drafts', 'bo', { 'POST/p1': { text: 'gg' } })
  // Older entries are moved while `kept-drafts.ts` loads, which `begun.ts` has already caused, so
  // it must load afresh once they are there.
  vi.resetModules()
  const { newestDraft, readDraft } = await import('./kept-drafts.ts')
  expect(newestDraft({ userId: 'ann', thing: 'list' })?.content).toEqual(games('Saltmere'))
  expect(readDraft({ userId: 'bo', thing: 'comment drafts', id: 'POST/p1' })).toEqual({ text: 'gg' })
})
