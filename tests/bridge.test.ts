/*
 * Calls the operations that the program offers to its pages, as a guest and without arguments, and
 * checks that they answer instead of failing. `askAll` runs inside the page, finds the operations
 * by walking through `electronAPI`, and returns their answers by name. So an operation added later
 * is asked without a change here, unless it belongs in NOT_ASKED.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ownVersion } from '../shared/version.ts'
import { type Kestova, startKestova } from './kestova.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova()
})
afterAll(() => kestova?.stop())

/** These would close the page, or wait for the player. */
const NOT_ASKED = [
  'openExternalAuth',
  'windowControls.minimize',
  'windowControls.toggleMaximize',
  'windowControls.close',
  'media.reveal',
  'media.openCaptureFolder',
  'media.locateClipsFolder',
  'stylePacks.importPackFile',
  'stylePacks.exportPackFile',
  'settings.chooseFacecamBorder',
]

/** Calls every operation of the bridge without arguments, as a faulty page would. */
const askAll = (notAsked: string[]) =>
  kestova.page.evaluate(async (skipped) => {
    // Operations stand in the bridge itself or one level down, where the name of the group goes
    // before theirs: `reveal` in `media` becomes `media.reveal`, the form that NOT_ASKED uses,
    // too.
    const members = Object.entries(electronAPI).flatMap(([name, value]) =>
      typeof value === 'object'
        ? Object.entries(value).map(([own, member]) => [`${name}.${own}`, member])
        : [[name, value]],
    ) as [string, unknown][]
    const answers: Record<string, unknown> = {}
    for (const [name, member] of members) {
      // The pattern leaves out names with `on` and a capital after it, at the start or after a
      // dot, which is how listeners are named.
      if (typeof member !== 'function' || skipped.includes(name) || /(^|\.)on[A-Z]/.test(name)) continue
      answers[name] = await Promise.resolve(member()).catch(() => 'refused')
    }
    return answers
  }, notAsked)

test('every operation of the bridge answers a guest on a fresh machine, even without arguments', async () => {
  const answers = await askAll(NOT_ASKED)
  // The names keep the order in which they were asked, so this list has to follow the order of the
  // bridge.
  expect(Object.keys(answers).filter((name) => answers[name] === 'refused')).toEqual([
    'tokenExchange',
    'storeDesktopTokens',
  ])
  // Compares the answers named here and lets others be present.
  expect(answers).toMatchObject({
    setMouseHotkey: null,
    setPadBinding: null,
    getArmedGame: null,
    isInGame: false,
    'overlays.collect': { ok: false, reason: 'not-signed-in' },
    'overlays.assistantCatchUp': [],
    'stylePacks.list': { ok: false, reason: 'not-signed-in', packs: [] },
    'media.uploadPickedFileToCloud': { ok: false, status: 0, message: 'no path' },
    'capture.getElevationBlocked': { blocked: false, game: null },
    'diagnostics.getClipFailures': { count: 0 },
    'updater.check': { status: 'unsupported', current: ownVersion },
    'updater.install': false,
    'settings.setClipping': false,
    'settings.setClipLength': 30,
    'settings.setFacecamSeparateTrack': true,
    'settings.setBackgroundRun': false,
  })
})
