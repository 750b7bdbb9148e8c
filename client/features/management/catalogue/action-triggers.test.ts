/*
 * Checks what staff are told by the section for starting tasks. First the list of jobs fails to
 * load, which must not look like an empty list. Then the same batch job is submitted five times
 * with different answers, and the collected toasts are compared in order.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ManagementQuestion from '../frame/ManagementQuestion.vue'
import ManagementActionTriggers from './ManagementActionTriggers.vue'

const JOBS = '/api/management/batch-enrichment'
const SUBMIT = `POST ${JOBS}/submit?enrichmentType=tag_mapping`

test('a batch job that was skipped is not shown as started, and failing to load jobs not as "none"', async () => {
  // A bare number is an answer with that status, so the jobs fail while the counts still load.
  const service = fakeService({ [`GET ${JOBS}/jobs`]: 503, [`GET ${JOBS}/pending-counts`]: { tag_mapping: 1200 } })
  const global = { plugins: [testI18n(), createPinia()] }
  const section = mount(ManagementActionTriggers, { global })
  // The question is mounted separately, as the section itself doesn't contain the dialog that asks
  // for confirmation.
  mount(ManagementQuestion, { global })
  const said: string[] = []
  // Keeps the severity and the first 30 characters, which is why the expected texts below break
  // off.
  const { off } = toastBus.add.on(({ severity, detail }) => said.push(`${severity}: ${detail?.slice(0, 30)}`))
  // Clicks the first button containing the text. If there is none, nothing happens, and the
  // missing toast fails the test.
  const press = async (text: string, root: ParentNode = section.element) => {
    const all = Array.from(root.querySelectorAll('button'))
    all.find(({ textContent }) => textContent?.includes(text))?.click()
    await flushPromises()
  }

  await flushPromises()
  expect(section.text()).toContain('Batch job service unavailable')
  expect(section.text()).not.toContain('No batch jobs found')
  // The count of 1200 must appear although the jobs couldn't be loaded.
  expect(section.text()).toContain('1,200')

  const answers = [
    [{ status: 'skipped', reason: 'already_in_flight' }],
    [{ status: 'skipped', reason: 'already_queued_for_retry' }],
    [{ status: 'skipped', reason: 'nothing_pending' }],
    [{ status: 'submitted' }],
    500,
  ]
  for (const answer of answers) {
    // Replaces the answer before the click, so one route can answer differently in each round.
    service.answers[SUBMIT] = answer
    await press('AI: Tag Mapping')
    // The dialog is looked up in the whole document because it isn't inside the section.
    await press('Confirm', document.querySelector('[role="dialog"]') ?? document)
  }
  off()
  expect(said).toEqual([
    'info: Skipped — a batch of this type',
    'info: Skipped — this batch is alread',
    'info: Skipped — nothing was submitte',
    'success: Batch enrichment job submitted',
    'error: Failed to submit batch enrichm',
  ])
})
