/*
 * Tests applying templates to one clip, to many clips and to the sections of a recording, against
 * a fake host and service. The fakes look up their answers in `host` at the time of each call, so
 * a test can replace a plan, a status or the result of applying at any moment. `beforeEach`
 * restores those answers and sets up a new store and new fakes. Planning is asynchronous, so tests
 * wait for `canApply` before they go on.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { StylePlan, StyleRequest } from '../../../shared/bridge/overlays.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useStyleApplyJobs } from '../../domain/style-packs/apply/apply-jobs.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import { clipWith } from '../captures/test-items.ts'
import { useBulkPlans } from './bulk/use-bulk-plans.ts'
import { useStyleChoice } from './choice/style-choice.ts'
import { useApplyStyle } from './one/use-apply-style.ts'
import { MIXED, useSectionStyles } from './sections/section-styles.ts'

/**
 * `expected: null` is what the dialog reads as no work for the clip, so it goes on to choosing a
 * template.
 */
const NO_WORK = { staged: 0, expected: null, lost: 0, packId: null, startedAt: null, renderSec: null }
const LOST_PICTURE = '11111111-1111-4111-8111-111111111111'
/**
 * The text field's id is 'constructor', a name that plain objects inherit, so a careless lookup
 * would find a function where no text was written.
 */
const packs = [
  { id: 'titles', name: 'Titles', perVideoTexts: [{ id: 'constructor', name: 'Cup name', placeholder: 'Sunday cup' }] },
  { id: 'framed', name: 'Framed', perVideoTexts: [] },
].map((pack, index) => ({ ...pack, builtin: false, elementCount: 1, triggerCount: 1, updatedAtMs: 9 - index }))

/**
 * The source of a template with one element, whose type and content a test can replace.
 */
const sourceOf = (id: string, element = 'type: text, text: { content: GG }') =>
  `id: ${id}\nname: ${id}\nschemaVersion: 2\nelements: [{ id: constructor, name: Cup, ${element} }]\ntriggers: [{ elementIds: [constructor], on: { wholeClip: true } }]`
/**
 * With a count of 0 the plan has no overlays, and the first test expects such a clip not to be
 * styleable.
 */
const planOf = (overlayCount: number): StylePlan => ({
  ok: true,
  durationSec: 8,
  overlays: Array.from({ length: overlayCount }, () => ({}) as StylePlan['overlays'][number]),
  format: 'source',
  sounds: [],
  soundsReachable: true,
  skipped: [],
  captions: false,
  facecam: false,
  facecamMissing: false,
  missingImages: 0,
  missingImagesReachable: true,
})

/** The answers of the fake host, which tests can change. */
const host = {
  sources: {} as Record<string, string>,
  statuses: {} as Record<string, object>,
  plan: async (_style: StyleRequest): Promise<object> => planOf(1),
  apply: async (): Promise<object> => ({ ok: true, expected: 1 }),
}

beforeEach(() => {
  setActivePinia(createPinia())
  useAuthenticationStore().token = 'mika'
  for (const id of useStyleApplyJobs().jobs.keys()) void useStyleApplyJobs().startOver(id)
  // Changes the object in place, because the fakes and the tests hold the same `host`.
  Object.assign(host, {
    sources: { titles: sourceOf('titles'), framed: sourceOf('framed') },
    statuses: {},
    plan: async () => planOf(1),
    apply: async () => ({ ok: true, expected: 1 }),
  })
  fakeService({ 'POST /api/style-assets/missing': { missing: [LOST_PICTURE] } })
  fakeBridge({
    stylePacks: {
      list: async () => ({ packs }),
      get: async (id: string) => ({ ok: true, id, source: host.sources[id], builtin: false }),
    },
    overlays: {
      applyStatus: async (id: string) => host.statuses[id] ?? NO_WORK,
      settleApply: async (id: string) => host.statuses[id] ?? NO_WORK,
      // The wrapper reads `host.plan` at each call; passing the function itself would fix the one
      // that is set now.
      planStylePack: (style: StyleRequest) => host.plan(style),
      applyStylePack: () => host.apply(),
      discard: async () => true,
    },
  })
})

/**
 * Dialogs opened here share the clip id, so a second one finds the job that the first one started.
 */
const openDialog = () => inSetup(() => useApplyStyle({ clipId: 'play', clipName: 'Play' }))

test('with many clips, those already being styled are left out, and a new text is planned after a pause', async () => {
  host.statuses['busy'] = { ...NO_WORK, expected: 2 }
  const planned: string[] = []
  host.plan = async ({ clipId }) => {
    planned.push(clipId)
    return planOf(clipId === 'quiet' ? 0 : 1)
  }
  const clips = ['play', 'busy', 'quiet'].map((id) => clipWith({ id }))
  const { choice, plans } = inSetup(() => {
    const own = useStyleChoice()
    return { choice: own, plans: useBulkPlans(clips, own) }
  })
  await choice.load()
  await choice.chooseUsable()
  await vi.waitFor(() => expect(plans.canApply.value).toBe(true))
  // 'busy' has work expected and is not even planned; 'quiet' is planned, but its plan has no
  // overlays.
  expect([planned, plans.styleable.value]).toEqual([['play', 'quiet'], ['play']])

  choice.write('constructor', 'Sunday')
  expect(plans.canApply.value).toBe(false)
  await vi.waitFor(() => expect(plans.canApply.value).toBe(true))
  choice.write('constructor', 'Sunday cup')
  // Four calls are two clips planned twice: the text written just before has not reached the host
  // yet.
  expect([plans.canApply.value, planned.length]).toEqual([true, 4])
})

test('a template whose picture is missing is left out, for clips and for sections of a stream', async () => {
  // The service reports this picture as missing, so 'titles' cannot be used and the choice falls
  // to 'framed'.
  host.sources['titles'] = sourceOf('titles', `type: image, assetId: ${LOST_PICTURE}`)
  const one = openDialog()
  await vi.waitFor(() => expect([one.choice.packId.value, one.canApply.value]).toEqual(['framed', true]))

  const sections = [0, 1].map((index) => ({ index, startSec: index * 5, endSec: index * 5 + 5 }))
  const styles = inSetup(() => useSectionStyles(sections))
  await styles.start()
  expect(styles.common.value).toBe('framed')
  // One row now has 'framed' and the other none, so there is no common template and only section 0
  // is styled.
  styles.rows.value[1]!.packId = ''
  expect([styles.common.value, styles.styled.value.map(({ section }) => section.index)]).toEqual([MIXED, [0]])
})

test('the work continues after the dialog is closed, and is shown when it opens again', async () => {
  const { jobs } = useStyleApplyJobs()
  const first = openDialog()
  await vi.waitFor(() => expect(first.canApply.value).toBe(true))
  // Assigned when `apply` calls the host, which lets the test decide when the answer arrives.
  let answer!: (result: object) => void
  host.apply = () => new Promise((resolve) => (answer = resolve))
  // Not awaited, because it cannot finish before `answer` is called; until then the phase comes
  // from `isApplying`.
  void first.apply()
  expect(first.phase.value).toBe('rendering')
  // Set before the answer, so that a status requested after it already reports the work.
  host.statuses['play'] = { ...NO_WORK, expected: 1, packId: 'framed' }
  answer({ ok: true, expected: 1 })
  await flushPromises()
  expect(jobs.get('play')?.phase).toBe('rendering')

  const second = openDialog()
  // The new dialog makes no choice of its own here: `start` takes the template from the host's
  // status.
  await vi.waitFor(() => expect(second.choice.packId.value).toBe('framed'))
  await second.startOver()
  expect([second.phase.value, jobs.size]).toEqual(['choose', 0])
})

test('after a failure, the player’s texts are kept', async () => {
  const dialog = openDialog()
  await vi.waitFor(() => expect(dialog.canApply.value).toBe(true))
  dialog.choice.write('constructor', 'Sunday')
  await vi.waitFor(() => expect(dialog.canApply.value).toBe(true))
  host.apply = async () => ({ ok: false, reason: 'enqueue-failed' })
  await dialog.apply()
  // The host refused, so no job was tracked, and both values come from the dialog's own state.
  expect([dialog.phase.value, dialog.failure.value]).toEqual(['failed', 'enqueue-failed'])
  await dialog.startOver()
  // The template is still chosen, so starting over plans it again with the text that was written.
  expect([dialog.canApply.value, dialog.choice.perVideoText.value['constructor']]).toEqual([true, 'Sunday'])
})
