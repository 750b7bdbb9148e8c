import { readonly, ref } from 'vue'
import { getBridge } from '../../core/build.ts'

/** One for all screens that show it. */
const isPaused = ref(false)

/** Whether game moments are left to the stream's recording while OBS makes one, instead of becoming clips, too. */
export function useAutoClipPauseDuringVod() {
  const settings = getBridge()?.settings

  async function take(answer: Promise<boolean> | undefined) {
    isPaused.value = (await answer?.catch(() => undefined)) ?? isPaused.value
  }

  return {
    available: settings !== undefined,
    paused: readonly(isPaused),
    load: () => take(settings?.getAutoClipPauseDuringVod()),
    update: (on: boolean) => take(settings?.setAutoClipPauseDuringVod(on)),
  }
}
