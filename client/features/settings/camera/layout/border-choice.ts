/*
 * Turns a border ref shared with the caller into a choice between no border, a color and an image.
 * A watcher on that ref remembers the latest border of each kind, so that `choose` can bring it
 * back. `upload` asks the bridge for a picture and writes the result into the same ref, which
 * feeds the watcher again.
 */
import { ref, watch, type Ref } from 'vue'
import type { FacecamBorderChoice } from '../../../../../shared/bridge/settings.ts'
import type { FacecamBorder } from '../../../../../shared/facecam-layout.ts'
import { getBridge } from '../../../../core/build.ts'

type Kind = FacecamBorder['kind']
type BorderOf<Of extends Kind> = Extract<FacecamBorder, { kind: Of }>
type Problem = Exclude<Extract<FacecamBorderChoice, { ok: false }>['problem'], 'cancelled'>

const USUAL_RADIUS = 0.12
const USUAL_LINE: BorderOf<'color'> = {
  kind: 'color',
  color: '#FFFFFF',
  thicknessPercent: 0.04,
  radiusPercent: USUAL_RADIUS,
}

/** Chooses the kind of border. The settings of each kind are kept when the player switches between them. */
export function useBorderChoice(border: Ref<FacecamBorder | undefined>) {
  const settings = getBridge()?.settings
  const mode = ref<Kind | 'none'>('none')
  const problem = ref<Problem>()
  const uploading = ref(false)
  const last: { color: BorderOf<'color'>; image?: BorderOf<'image'> } = { color: USUAL_LINE }

  watch(
    border,
    (now) => {
      // An undefined border must not reset the mode: after `choose('image')` without an earlier
      // picture, the mode is 'image' while there is no border yet.
      if (!now) return
      mode.value = now.kind
      if (now.kind === 'color') last.color = now
      else last.image = now
    },
    { immediate: true },
  )

  return {
    mode,
    problem,
    uploading,
    choose(next: Kind | 'none') {
      mode.value = next
      problem.value = undefined
      border.value = next === 'none' ? undefined : last[next]
    },
    async upload() {
      if (uploading.value) return
      uploading.value = true
      problem.value = undefined
      // Without a bridge, or if the call rejects, the answer is undefined and ends below as
      // 'unreadable'. A cancelled choice shows no problem and keeps the border.
      const answer = await settings?.chooseFacecamBorder().catch(() => undefined)
      uploading.value = false
      if (answer?.ok)
        border.value = { kind: 'image', image: answer.image, radiusPercent: last.image?.radiusPercent ?? USUAL_RADIUS }
      else if (answer?.problem !== 'cancelled') problem.value = answer?.problem ?? 'unreadable'
    },
  }
}
