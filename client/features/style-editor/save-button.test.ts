/*
 * Mounts the editor's top bar with a template that can't be saved and checks what pressing Save
 * does. A missing name is handled in the bar by focusing its input; any other obstacle is passed
 * on through the save event.
 */
import { mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { expect, test } from 'vitest'
import { testI18n } from '../../test/i18n.ts'
import EditorTopBar from './EditorTopBar.vue'

/**
 * The bar is attached to the page because an element outside the document can't receive focus.
 */
function showBar(missing: object) {
  const bar = mount(EditorTopBar, {
    props: {
      name: '',
      dirty: true,
      canSave: false,
      saving: false,
      format: 'source',
      publishLabel: 'Publish',
      publishing: false,
      publishedVersion: null,
      ...missing,
    },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  return { bar, save: bar.get<HTMLButtonElement>('[data-tour=save]') }
}

test('if only the name is missing, pressing Save asks for it', async () => {
  const { bar, save } = showBar({ nameProblem: 'Give the template a name.' })
  // A natively disabled button would get no click, so the state is only announced through the ARIA
  // attribute.
  expect([save.element.disabled, save.attributes('aria-disabled')]).toEqual([false, 'true'])
  await save.trigger('click')
  await nextTick()
  expect(document.activeElement).toBe(bar.get('input[aria-invalid=true]').element)
  expect([bar.text().includes('Give the template a name.'), bar.emitted('save')]).toEqual([true, undefined])
})

test('other missing parts are reported before the name', async () => {
  const { bar, save } = showBar({ nameProblem: 'Give it a name.', saveBlocked: 'Add an element.' })
  await save.trigger('click')
  // The event is emitted even though the name has a problem as well.
  expect(bar.emitted('save')).toHaveLength(1)
})
