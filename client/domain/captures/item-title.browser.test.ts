/*
 * Mounts the title widget in a modal beside a second button and drives it by keyboard alone, to
 * pin down where the focus lands after a rename. Enter must bring it back to the rename button,
 * Tab must carry it on to the next one, and both must save.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import type { LibraryClip } from '../../../shared/records/library.ts'
import '../../style.css'
import { testI18n } from '../../test/i18n.ts'
import KestovaModal from '../../widgets/KestovaModal.vue'
import ItemTitle from './ItemTitle.vue'

const button = (name: string) => page.getByRole('button', { name })

test('whoever names a clip by keyboard goes on from there', async () => {
  const title = ref('Old')
  const render = () =>
    h(KestovaModal, { visible: true, title: 'Clip' }, () => [
      h(
        ItemTitle,
        {
          item: { id: 'one', kind: 'clip', title: title.value } as LibraryClip,
          locked: false,
          // `render` reads this ref, so the second rename starts from "New".
          onRename: (next: string) => (title.value = next),
        },
        { default: ({ title: shown }: { title: string }) => h('p', shown) },
      ),
      h('button', 'Share'),
    ])
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  const pencil = button('Rename').element()
  if (pencil instanceof HTMLElement) pencil.focus()
  await userEvent.keyboard('{Enter}')
  await userEvent.keyboard('New{Enter}')
  await expect.element(button('Rename')).toHaveFocus()
  expect(title.value).toBe('New')

  await userEvent.keyboard('{Enter}')
  // The title ends up as exactly "Newer", so typing must replace the old text, not extend it.
  await userEvent.keyboard('Newer{Tab}')
  await expect.element(button('Share')).toHaveFocus()
  expect(title.value).toBe('Newer')
  shown.unmount()
})
