/*
 * Checks that the preview moves a clip to its cover second both on the first load and after its
 * address changes.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { testI18n } from '../../../test/i18n.ts'
import type { LibraryItem } from '../../captures/items.ts'
import PostPreview from './PostPreview.vue'

const clip = (mediaUrl: string) => ({ kind: 'clip', mediaUrl }) as LibraryItem

test('a clip stands at its cover again when its film has got another address', async () => {
  const preview = mount(PostPreview, {
    props: { item: clip('/a.mp4'), coverSeconds: 2 },
    global: { plugins: [createPinia(), testI18n()] },
  })
  const film = preview.get('video')
  // Plays the loading of a film by hand. The time goes back to 0 first, so a 2 afterwards can only
  // have been set by the preview.
  const load = async () => {
    film.element.currentTime = 0
    await film.trigger('durationchange')
    await film.trigger('loadedmetadata')
    return film.element.currentTime
  }
  // No film is really loaded, so the length is given by hand; at 20 seconds, the cover at 2 lies
  // well within it.
  Object.defineProperty(film.element, 'duration', { value: 20 })
  expect(await load()).toBe(2)
  await preview.setProps({ item: clip('/a.mp4?signed=anew') })
  expect(await load()).toBe(2)
  preview.unmount()
})
