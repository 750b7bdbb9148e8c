/*
 * Keeps what the desktop host reports about camera access and elevation, and offers the actions
 * that change them. A failed call or a missing bridge counts as no answer, and the refs then keep
 * their last value, which is undefined at first. `busy` covers the two actions, but not a plain
 * `refresh`.
 */
import { ref, shallowRef } from 'vue'
import type { ElectronApi } from '../../../../shared/bridge/index.ts'
import type { RelaunchResult } from '../../../../shared/bridge/shell.ts'
import { getBridge } from '../../../core/build.ts'

/**
 * The result of a bridge method without its promise, so these types follow the bridge.
 */
type Answer<Operation extends (...given: never[]) => Promise<unknown>> = Awaited<ReturnType<Operation>>

const orNothing = <T>(answer: Promise<T> | undefined) => answer?.catch(() => undefined)

/** Whether the system allows Kestova to use the camera, and to reach games that run as administrator. */
export function useCapturePermissions() {
  const bridge = getBridge()
  const camera = shallowRef<Answer<ElectronApi['settings']['getCameraAccess']>>()
  const elevation = shallowRef<Answer<ElectronApi['capture']['getElevation']>>()
  const busy = ref(false)

  async function refresh() {
    const [access, rights] = await Promise.all([
      orNothing(bridge?.settings.getCameraAccess()),
      orNothing(bridge?.capture.getElevation()),
    ])
    camera.value = access ?? camera.value
    elevation.value = rights ?? elevation.value
  }

  async function whileBusy<T>(task: () => Promise<T>) {
    busy.value = true
    try {
      return await task()
    } finally {
      busy.value = false
    }
  }

  return {
    camera,
    elevation,
    busy,
    refresh,
    /** Shows the system's question for permission, if it has one. */
    requestCamera: () =>
      whileBusy(async () => {
        // The answer is ignored, because `refresh` reads the resulting permission anyway.
        await orNothing(bridge?.settings.ensureCameraAccess())
        await refresh()
      }),
    // No answer counts as 'failed', so the caller gets a result even without a bridge.
    restartAsAdministrator: (): Promise<RelaunchResult> =>
      whileBusy(async () => (await orNothing(bridge?.capture.relaunchElevated())) ?? 'failed'),
  }
}
