/*
 * Runs the saving of a new profile against a fake service. The table covers how often the player's
 * record is requested and how the attempt ends when answers are lost, conflicting or refused. The
 * last test covers a photo whose upload fails after the player was created. Fake timers let the
 * pauses between tries pass without real waiting.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { httpStatusOf } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { toastBus, type ToastMessage } from '../../core/toast/toast-bus.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { createNewProfile } from './new-profile.ts'
import { useProfileSaving } from './save-profile.ts'

const CREATE = 'POST /api/users'
const player = { userId: 'player-marrow', displayName: 'Marrow', birthDate: '2001-02-03' }

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

/**
 * Mounts a component that renders nothing, because the composables need a running setup. `prepare`
 * can change the profile before the name and birthday are filled in.
 */
function openSaving(prepare: (profile: ReturnType<typeof createNewProfile>) => void = () => {}) {
  let save!: ReturnType<typeof useProfileSaving>
  const setup = () => {
    const profile = createNewProfile('create')
    prepare(profile)
    // The spaces around the name check that it is trimmed. The birthday is written as the field
    // shows it, month first, and must be sent as 2001-02-03.
    Object.assign(profile.fields, { displayName: ' Marrow ', birthday: '02 / 03 / 2001' })
    save = useProfileSaving(profile)
    return () => null
  }
  mount({ setup }, { global: { plugins: [testI18n()] } })
  return save
}

// `creates` and `reads` list the answers in order, a number being a bare HTTP status. In the third
// row, creating gives 503 and reading 503. After a pause, creating gives 409, and reading then
// finds the player.
test.each([
  { what: 'no answer comes, though the player was made', creates: [503], reads: [player], ends: 'Marrow' },
  { what: 'the answer tells nothing of the player', creates: [200], reads: [player], ends: 'Marrow' },
  { what: 'nobody says so before the second try', creates: [503, 409], reads: [503, player], ends: 'Marrow' },
  { what: 'another window was quicker', creates: [409], reads: [player], ends: 'Marrow' },
  { what: 'the name is taken', creates: [409], reads: [404], ends: 409 },
  { what: 'it stays open what the conflict was', creates: [409], reads: [503], ends: 503 },
  { what: 'the service stays away', creates: [503, 503, 503], reads: [404, 404, 404], ends: 503 },
  { what: 'the service refuses', creates: [400], reads: [], ends: 400 },
])('a new player is only created once, and recognised, when $what', async ({ creates, reads, ends }) => {
  // Each request takes the next planned answer. A request beyond the plan gets 500.
  const [nextCreate, nextRead] = [creates.values(), reads.values()]
  const { calls, count } = fakeService({
    [CREATE]: () => nextCreate.next().value ?? 500,
    'GET /api/users/authorized': () => nextRead.next().value ?? 500,
    'PATCH /api/notifications/preferences': { rows: [] },
  })
  const session = useAuthenticationStore()
  session.token = 'token'
  // Turns success into the player's name and failure into its status, so that both can be compared
  // with `ends`.
  const saving = openSaving()().then(() => session.currentUser?.displayName, httpStatusOf)
  await vi.runAllTimersAsync()
  // Comparing the count with the planned answers catches a missing try as well as an extra one.
  expect([await saving, count(CREATE)]).toEqual([ends, creates.length])
  const sent = calls.find(({ name }) => name === CREATE)?.body
  expect(JSON.parse(String(sent))).toEqual({ displayName: 'Marrow', locale: 'en-US', birthDate: '2001-02-03' })
})

test("if the photo can't be uploaded, the player is told and can send it again", async () => {
  const UPLOAD = 'PATCH /api/users/player-marrow/profile-picture'
  const { answers, count } = fakeService({
    [CREATE]: player,
    [UPLOAD]: 503,
    'GET /api/users/authorized': player,
    'PATCH /api/notifications/preferences': { rows: [] },
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const told: ToastMessage[] = []
  const { off } = toastBus.add.on((message) => void told.push(message))
  const save = openSaving((profile) => profile.setPicture(new Blob(['face'], { type: 'image/png' }), 'face.png'))
  void save()
  await vi.waitFor(() => expect(told.map(({ detail }) => detail)).toEqual(["Couldn't upload your photo."]))
  off()
  // From here on the upload succeeds, so running the toast's action must lead to exactly one more
  // request.
  answers[UPLOAD] = player
  told[0]?.action?.run()
  await vi.waitFor(() => expect(count(UPLOAD)).toBe(2))
})
