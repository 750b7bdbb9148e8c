/*
 * Scans for accounts, confirms their deletion and checks which buttons remain, first when the
 * deletion times out and then when it succeeds. The fake service's answers are swapped between the
 * steps, so their order matters. After both deletions, a new scan is the one thing on offer.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ManagementQuestion from '../frame/ManagementQuestion.vue'
import ManagementUnderThirteenPurge from './ManagementUnderThirteenPurge.vue'

const PATH = '/api/management/users/under-13'
const wren = { userId: 'wren', displayName: 'little_wren', age: 11, birthDate: '2015-06-01', status: 'PENDING' }
const preview = { dryRun: true, matched: 1, accounts: [wren] }

test('a deletion without an answer can only be repeated after a new scan', async () => {
  const service = fakeService({ [`GET ${PATH}`]: preview, [`DELETE ${PATH}`]: 504 })
  const global = { plugins: [testI18n()] }
  const section = mount(ManagementUnderThirteenPurge, { global })
  // The section and the question are mounted apart, so the confirming button is looked up in the
  // document.
  mount(ManagementQuestion, { global })
  const buttons = () => section.findAll('button').map((button) => button.text())
  const press = async (text: string, root: ParentNode = section.element) => {
    const all = Array.from(root.querySelectorAll('button'))
    // A missing button is skipped silently and shows up in the later expectations.
    all.find(({ textContent }) => textContent?.includes(text))?.click()
    await flushPromises()
  }
  const purge = async () => {
    await press('Delete 1')
    await press('Delete 1', document.querySelector('[role="dialog"]') ?? document)
  }

  expect(buttons()).toEqual(['Scan for under-13 accounts'])
  await press('Scan')
  // From here on a scan fails too, so no fresh preview can bring the delete button back.
  service.answers[`GET ${PATH}`] = 500
  await purge()
  // The request names the accounts from the preview, not just a number of them.
  expect(service.calls.find(({ name }) => name.startsWith('DELETE'))?.body).toBe('{"reviewedUserIds":["wren"]}')
  expect(buttons(), 'it may still go on').toEqual(['Scan for under-13 accounts'])

  service.answers[`GET ${PATH}`] = preview
  const done = { dryRun: false, matched: 1, accounts: [{ ...wren, status: 'DELETED' }], deleted: 1 }
  service.answers[`DELETE ${PATH}`] = done
  await press('Scan')
  await purge()
  expect(section.text()).toContain('Deleted')
  expect(buttons()).toEqual(['Scan for under-13 accounts'])
})
