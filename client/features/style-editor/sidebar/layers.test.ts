/*
 * Mounts the sidebar with two elements and checks that its list runs opposite to the order in the
 * pack, where later elements are drawn over earlier ones.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { testI18n } from '../../../test/i18n.ts'
import { addElement, newPackDocument } from '../document/pack-edits.ts'
import { useStyleSounds } from '../library/use-style-sounds.ts'
import EditorSidebar from './EditorSidebar.vue'

test('what is drawn over the others stands at the top of the layers, and moves up and down with them', async () => {
  const pack = newPackDocument('A')
  addElement(pack, 'star', 'Back')
  addElement(pack, 'text', 'Front')
  const sidebar = mount(EditorSidebar, {
    props: {
      elements: pack.elements,
      cameraOn: false,
      cameraSelected: false,
      clipSelected: false,
      captionsOn: false,
      captionsLayer: 'top',
      captionsSelected: false,
      sounds: [],
      soundLibrary: useStyleSounds(),
      soundsFull: false,
    },
    global: { plugins: [testI18n()], stubs: { ElementLibrary: true } },
  })
  // The pattern skips list items that don't belong to these two elements.
  const [front, back] = sidebar.findAll('li').filter((layer) => /Front|Back/.test(layer.text()))
  expect([front?.text(), back?.text()]).toEqual(['Front', 'Back'])
  await back?.get('[aria-label="Move up"]').trigger('click')
  // The lower layer is at index 0, so moving it up asks for index 1. The sidebar only reports the
  // wish; the pack itself isn't changed here.
  expect(sidebar.emitted('move')).toEqual([['star', 1]])
})
