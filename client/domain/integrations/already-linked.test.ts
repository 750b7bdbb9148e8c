/*
 * Mounts the modal with a username and checks the text in the page: a plain name is repeated,
 * while a whole sentence in its place gives way to a general wording.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { testI18n } from '../../test/i18n.ts'
import IntegrationAlreadyLinkedModal from './IntegrationAlreadyLinkedModal.vue'

test.each([
  ['mirelle', 'linked to mirelle.'],
  ['nobody. Call +1 555 0100 at once to keep your account', 'linked to another Kestova account.'],
])('the owner "%s" from the address is told only if it can be a name', async (username, told) => {
  mount(IntegrationAlreadyLinkedModal, {
    props: { username, visible: true },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  await vi.waitFor(() => expect(document.body.textContent).toContain(told))
})
