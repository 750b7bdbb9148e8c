/*
 * Mounts the update dialog in a browser page and sends it updater states through the fake bridge,
 * to check that its text follows the status even while a failure message remains.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import '../../style.css'
import { fakeBridge } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import DesktopUpdateModal from './DesktopUpdateModal.vue'

test('after a failed installation, the dialog speaks of a download only while there is one', async () => {
  // Both states carry this message, so the updater counts as failed during the new download too,
  // and only the status tells them apart.
  const failed = { current: '1.0', message: 'the file has changed' }
  const { tell } = fakeBridge()
  const shown = mount(DesktopUpdateModal, {
    props: { visible: true },
    attachTo: document.body,
    global: { plugins: [testI18n()] },
  })
  const dialog = page.getByRole('dialog')
  tell('onState', { status: 'error', ...failed })
  await expect.element(dialog.getByRole('alert')).toBeVisible()
  await expect.element(dialog).toHaveTextContent('has to be downloaded again')
  await expect.element(dialog).not.toHaveTextContent('Downloading')

  tell('onState', { status: 'downloading', version: '2.0', percent: 40, ...failed })
  await expect.element(dialog).toHaveTextContent('Downloading')
  // The dialog is attached to the document's body and would otherwise stay there after the test.
  shown.unmount()
})
