/*
 * Holds the state of the streamer setup while the player goes through it. Opening resets that
 * state and asks the store for fresh data. The list of steps is derived from the state of Twitch,
 * so it can change while the setup is open, and a watcher then corrects the current step.
 */
import { computed, ref, watch, type Ref } from 'vue'
import { trackDesktopEvent } from '../../../domain/streaming/desktop-events.ts'
import { obsStatusView } from '../../../domain/streaming/obs-advice.ts'
import {
  firstSetupStep,
  keepSetupStep,
  nextSetupStep,
  previousSetupStep,
  streamerSetupSteps,
  type SetupStep,
} from '../../../domain/streaming/setup-steps.ts'
import { useStreamingState } from '../../../domain/streaming/streaming-state.ts'

const complete = (step: SetupStep) => trackDesktopEvent('desktop_streamer_setup_step_completed', { step })

/** The steps of the setup. It starts with the first one each time it opens. */
export function useStreamerSetup(visible: Ref<boolean>) {
  const streaming = useStreamingState()
  const steps = computed(() => streamerSetupSteps(streaming.twitch))
  const step = ref<SetupStep>('obs')
  const password = ref('')
  const isConnecting = ref(false)
  /** What the player must do before OBS can be connected, if an attempt has failed. */
  const problem = ref<ReturnType<typeof obsStatusView>>()

  watch(
    visible,
    (isOpen) => {
      if (!isOpen) return
      step.value = firstSetupStep(steps.value)
      password.value = ''
      problem.value = undefined
      streaming.ensureSubscribed()
      void streaming.refreshDesktop()
    },
    { immediate: true },
  )
  watch(steps, (listed) => {
    // If this step leaves the list while it is open, the player never calls `next` for it, so it
    // is recorded here. That must happen before the line below replaces the step.
    if (step.value === 'twitch' && !listed.includes('twitch')) complete('twitch')
    step.value = keepSetupStep(listed, step.value)
  })

  return {
    steps,
    step,
    password,
    isConnecting,
    problem,
    previous: computed(() => previousSetupStep(steps.value, step.value)),
    next() {
      complete(step.value)
      // Without a next step, the current one stays.
      step.value = nextSetupStep(steps.value, step.value) ?? step.value
    },
    async connect() {
      // One attempt at a time: a second call during the wait does nothing.
      if (isConnecting.value) return
      isConnecting.value = true
      problem.value = undefined
      const typed = password.value.trim()
      const status = await streaming.connectObs(typed ? { password: typed } : {})
      if (status?.state === 'connected') {
        trackDesktopEvent('desktop_obs_connected', { source: 'setup' })
        // Cleared only on success, so that the player can correct a mistyped password.
        password.value = ''
      } else problem.value = obsStatusView(status)
      isConnecting.value = false
    },
    finish() {
      complete('done')
      trackDesktopEvent('desktop_streamer_setup_completed', {})
      visible.value = false
    },
  }
}
