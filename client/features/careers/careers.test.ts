/*
 * Tests the career pages against a faked service: the check of a resume file, the application form
 * and the job editor. The component tests mount the real component, act on its inputs and then
 * look at the requests sent or the values shown. Promises are flushed between the steps, because
 * loading and sending go on after an event has been handled.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import JobPostingPage from './editor/JobPostingPage.vue'
import JobApplicationForm from './JobApplicationForm.vue'
import { resumeProblem } from './resume.ts'

beforeEach(() => void setActivePinia(createPinia()))

// The limit is 5 * 1024 * 1024 = 5,242,880 bytes and is itself still allowed. The ending is
// compared without regard to case, only the last one counts, and a name without a dot has none.
test.each([
  ['Resume.PDF', 5_242_880, undefined],
  ['resume.docx', 5_242_881, 'tooLarge'],
  ['pdf', 10, 'invalidType'],
  ['resume.pdf.exe', 10, 'invalidType'],
])('%s of %i bytes: %s', (name, size, problem) => {
  expect(resumeProblem({ name, size })).toBe(problem)
})

test('an application whose answer was lost counts once, even if it is sent again after a crash', async () => {
  const keys: (string | null)[] = []
  fakeService({
    'POST /api/careers/jobs/1/applications': ({ headers }) => {
      // Records the key of each request before answering with a failure, so the sender never
      // learns of a success.
      keys.push(new Headers(headers).get('idempotency-key'))
      return 502
    },
  })
  const resume = new File(['Boats'], 'resume.pdf', { lastModified: 1 })
  async function open() {
    const form = mount(JobApplicationForm, { props: { jobId: '1' }, global: { plugins: [testI18n()] } })
    const chooser = form.get('input[type=file]')
    // A script can't put an array into the files of a file input, so the property is redefined on
    // the element.
    Object.defineProperty(chooser.element, 'files', { value: [resume] })
    await chooser.trigger('change')
    return form
  }

  const form = await open()
  await form.get('[autocomplete=name]').setValue('Zoë')
  await form.get('[autocomplete=email]').setValue('zoe@mail.example')
  form.getComponent({ name: 'KestovaSearchSelect' }).vm.$emit('update:modelValue', 'WA')
  await form.get('form').trigger('submit')
  await flushPromises()
  // A second form stands for the page after the crash. Only the file is chosen again; name, email
  // and state are not entered.
  const again = await open()
  await again.get('form').trigger('submit')
  await flushPromises()
  await again.get('[autocomplete=name]').setValue('Zoë K.')
  await again.get('form').trigger('submit')
  await flushPromises()
  expect(keys[1]).toBe(keys[0])
  // The changed name makes it a different application, which must not share the key of the first.
  expect(keys[2]).not.toBe(keys[0])
})

const job = (title: string) => ({
  id: title,
  title,
  description: 'Play.',
  status: 'OPEN',
  salary: null,
  postDate: '2026-03-01',
})

test('the editor of another job contains nothing of the previous one, and stays open if loading fails', async () => {
  fakeService({ 'GET /api/careers/jobs/1': 500, 'GET /api/careers/jobs/2': job('Second') })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const page = mount(JobPostingPage, { props: { id: '1' }, global: { plugins: [testI18n(), router] } })
  // The id changes before the promises are flushed, so the first job has not been waited for when
  // the second is requested.
  await page.setProps({ id: '2' })
  await flushPromises()
  // These are title, salary and date. A salary of null appears as an empty text.
  expect(page.findAll('input').map(({ element }) => element.value)).toEqual(['Second', '', '2026-03-01'])
})

test('saving a salary does not reopen a job that was closed meanwhile', async () => {
  const { calls } = fakeService({ 'GET /api/careers/jobs/1': job('First'), 'PATCH /api/careers/jobs/1': job('First') })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/', name: 'management', component: {} }],
  })
  const page = mount(JobPostingPage, { props: { id: '1' }, global: { plugins: [testI18n(), router] } })
  await flushPromises()
  await page.get('input[maxlength="120"]').setValue('$1')
  await page.get('form').trigger('submit')
  await flushPromises()
  // Only the edited field is sent. With the status in the body, the OPEN loaded earlier would
  // overwrite a newer one.
  expect(calls.at(-1)?.body).toBe('{"salary":"$1"}')
})
