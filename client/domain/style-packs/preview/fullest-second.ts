import type { SceneOverlay } from '../../../../shared/style-packs/drawing/scene.ts'

/** When most of a template is to be seen, for a picture of it. */
export function fullestSecond(overlays: readonly SceneOverlay[]): number {
  const middles = overlays.map(({ startSec, durationSec }) => startSec + durationSec / 2)
  const elementsAt = (sec: number) =>
    overlays
      .filter(({ startSec, durationSec }) => startSec <= sec && sec < startSec + durationSec)
      .reduce((sum, { elements }) => sum + elements.length, 0)
  return middles.toSorted((a, b) => elementsAt(b) - elementsAt(a) || a - b)[0] ?? 0
}
