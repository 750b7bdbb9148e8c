/*
 * Mounts the playlist editor in the document over a fake service and works it through its title
 * field and buttons. `openEditor` signs a user in on a new Pinia and returns once the title is
 * filled, so a rename comes after the load. Both tests change the title to 'Ships' and check what
 * survives: a deletion by another window, or a sudden end.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import PlaylistEditorWindow from './PlaylistEditorWindow.vue'

const user = { userId: 'me', displayName: 'me' }
const playlist = { playlistId: 'p1', title: 'Boats', private: false, items: [], user }

/**
 * A disabled button counts as missing, so `press` tries again until the editor allows the click.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((each) => each.textContent?.trim() === text && !each.disabled)
const press = (text: string) =>
  vi.waitFor(() => {
    expect(button(text)).toBeDefined()
    button(text)?.click()
  })

async function openEditor() {
  setActivePinia(createPinia())
  useAuthenticationStore().setCurrentUser(user)
  const editor = mount(PlaylistEditorWindow, {
    attachTo: document.body,
    props: { playlistId: 'p1' },
    global: { plugins: [testI18n()] },
  })
  const name = await vi.waitFor(() => {
    const field = document.querySelector<HTMLInputElement>('input[maxlength="100"]')
    expect(field?.value).toBeTruthy()
    return field!
  })
  return { editor, name }
}

function rename(name: HTMLInputElement, title: string) {
  name.value = title
  name.dispatchEvent(new Event('input'))
}

test('a playlist that another window has deleted can be created again from the draft', async () => {
  const { answers, calls } = fakeService({
    'GET /api/playlists/p1': playlist,
    'POST /api/playlists': { ...playlist, playlistId: 'p2', title: 'Ships' },
  })
  const { editor, name } = await openEditor()
  rename(name, 'Ships')
  // Changed after the editor has loaded, so it is the read before saving that finds the playlist
  // gone.
  answers['GET /api/playlists/p1'] = 404
  await press('Save changes')
  await press('Create playlist')
  await vi.waitFor(() => expect(editor.emitted('created')).toEqual([['p2']]))
  const { body } = calls.find(({ name: call }) => call === 'POST /api/playlists') ?? {}
  expect(JSON.parse(String(body))).toMatchObject({ title: 'Ships' })
  editor.unmount()
})

test('changes of a playlist are kept when the machine shuts down', async () => {
  fakeService({ 'GET /api/playlists/p1': playlist })
  const { editor, name } = await openEditor()
  rename(name, 'Ships')
  await nextTick()
  // Copied before unmounting and put back after it, because a machine that shuts down runs no
  // cleanup.
  const kept = { ...localStorage }
  editor.unmount()
  Object.assign(localStorage, kept)
  // Pinia is new and the service still answers 'Boats', so 'Ships' has to come from the restored
  // storage.
  const again = await openEditor()
  await vi.waitFor(() => expect(again.name.value).toBe('Ships'))
})
