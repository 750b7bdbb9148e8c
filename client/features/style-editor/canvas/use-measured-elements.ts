import { useEventListener, useMutationObserver } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'
import type { PackElement } from '../../../../shared/style-packs/pack.ts'
import type { FrameSize } from '../../../../shared/style-packs/timing.ts'
import { elementSize } from './element-geometry.ts'

interface Measured extends FrameSize {
  /** The fields of the element that determine its size, as they were when it was drawn. */
  shape: string
}

function shapeOf(element: PackElement): string {
  const { anchor, xPercent, yPercent, rotationDeg, opacity, name, ...shape } = element
  return JSON.stringify(shape)
}

interface MeasureOptions {
  /** The preview, which marks everything that it draws with the element's id. */
  preview: Readonly<Ref<HTMLElement | null>>
  drawn: () => readonly PackElement[]
  composition: () => FrameSize
  selectedId: () => string | undefined
  imageAspects: () => Readonly<Record<string, number>>
}

/** The sizes of elements: measured in the preview or, if they haven't been drawn, estimated. */
export function useMeasuredElements({ preview, drawn, composition, selectedId, imageAspects }: MeasureOptions) {
  const sizes = shallowRef<ReadonlyMap<string, Measured>>(new Map())

  function measure() {
    const nodes = preview.value?.querySelectorAll<HTMLElement>('[data-style-element]') ?? []
    const next = new Map(sizes.value)
    for (const { dataset, offsetWidth: width, offsetHeight: height } of nodes) {
      const element = drawn().find(({ id }) => id === dataset['styleElement'])
      if (element && width > 0) next.set(element.id, { width, height, shape: shapeOf(element) })
    }
    sizes.value = next
  }
  // Only watches for new nodes, which appear when a text or a shape changes. Movements and fades don't change the size.
  useMutationObserver(preview, measure, { childList: true, subtree: true })
  useEventListener(document.fonts, 'loadingdone', measure)
  watch(
    () => `${composition().width}x${composition().height}`,
    () => {
      sizes.value = new Map()
      measure() // only the sizes of texts change if the frame gets another width
    },
  )

  /** In pixels of the frame. */
  return function sizeOf(element: PackElement, frame: FrameSize): FrameSize {
    const known = sizes.value.get(element.id)
    if (known && (element.id === selectedId() || known.shape === shapeOf(element))) {
      const scale = frame.width / composition().width
      return { width: known.width * scale, height: known.height * scale }
    }
    return elementSize(element, frame, element.type === 'image' ? imageAspects()[element.assetId] : undefined)
  }
}
