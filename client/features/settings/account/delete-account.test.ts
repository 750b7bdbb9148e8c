/*
 * Confirms the deletion of an account in its settings row, with a faked service and bridge, and
 * checks which toast follows. The read of the signed-in user tells the cases apart: a 401 leaves
 * the deletion failed, while a 404 after a lost answer shows that the account is gone.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ConfirmDialog from '../../../widgets/ConfirmDialog.vue'
import DeleteAccountRow from './DeleteAccountRow.vue'

test.each([
  ['whose session has ended', 401, 401, 'error'],
  ['whose answer was lost, though the account is gone', 502, 404, 'success'],
])('a deletion %s', async (_what, deletion, reading, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  fakeBridge()
  fakeService({ 'DELETE /api/users/u1': deletion, 'GET /api/users/authorized': reading })
  setActivePinia(createPinia())
  Object.assign(useAuthenticationStore(), { token: 'a', currentUser: { userId: 'u1', displayName: 'mirelle' } })
  const told: string[] = []
  // Listens before the row is mounted, so no toast is missed. The bus is shared by the module,
  // hence `off` at the end.
  const { off } = toastBus.add.on(({ severity }) => told.push(severity))
  const row = mount(DeleteAccountRow, { global: { plugins: [testI18n()] } })
  row.getComponent(ConfirmDialog).vm.$emit('confirm')
  await vi.waitFor(() => expect(told).toContain(expected))
  // Apart from warnings, exactly one toast may appear, so a success can't follow an error or the
  // other way round.
  expect(told.filter((severity) => severity !== 'warn')).toEqual([expected])
  row.unmount()
  off()
})
