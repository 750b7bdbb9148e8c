import { computed, reactive, ref, shallowRef } from 'vue'
import type { PackMoment } from '../../../../shared/style-packs/moment-texts.ts'
import type { StylePack } from '../../../../shared/style-packs/pack.ts'
import { triggersForMoment } from '../../../../shared/style-packs/timing.ts'
import { type MomentKind, placeDemoMoment } from '../../../domain/style-packs/preview/demo-moments.ts'

const USUAL_LENGTH_SEC = 20

interface PreviewPlayer {
  toggle(): void
  play(): void
  seekToSec(sec: number): void
}

/** The preview of the template on a sample clip, which canvas, player and timeline share. */
export function useSamplePreview(drawable: () => StylePack | undefined) {
  const player = shallowRef<PreviewPlayer>()
  const durationSec = ref(USUAL_LENGTH_SEC)
  const sec = ref(0)
  const fired = shallowRef<readonly PackMoment[]>([])

  return reactive({
    durationSec,
    sec,
    isPlaying: ref(true),
    isReady: ref(false),
    /** Something is being dragged on the canvas. */
    isHeld: ref(false),
    hasFootage: ref(true),
    /** The moments in the clip to which the template reacts. */
    moments: computed(() => {
      const pack = drawable()
      if (!pack) return []
      return fired.value.filter(
        (moment) => moment.atSec < durationSec.value && triggersForMoment(pack, moment).length > 0,
      )
    }),
    attach: (next: unknown) => (player.value = (next as PreviewPlayer | null) ?? undefined),
    toggle: () => player.value?.toggle(),
    seek: (to: number) => player.value?.seekToSec(to),
    forgetMoments: () => (fired.value = []),
    /** Adds a moment shortly after the current time, and removes the last one with the same name. */
    fire(kind: Omit<MomentKind, 'key'>) {
      const pack = drawable()
      if (!pack) return
      const { fromSec, moment } = placeDemoMoment(pack, kind, sec.value, durationSec.value)
      const isOther = ({ category, label }: PackMoment) => category !== moment.category || label !== moment.label
      fired.value = [...fired.value.filter(isOther), moment]
      player.value?.seekToSec(fromSec)
      player.value?.play()
    },
  })
}
export type SamplePreview = ReturnType<typeof useSamplePreview>
