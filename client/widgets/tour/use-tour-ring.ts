/*
 * Measures where the target of a tour step lies in the root and gives the ring and the root's
 * size. Each change of step, size or scroll position starts a new run, which measures once per
 * frame until the ring rests or the time is up. Starting a run or disposing the scope raises
 * `run`, and an older run stops at its next frame.
 */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { computed, nextTick, onMounted, onScopeDispose, ref, watch } from 'vue'
import { scrollMotion } from '../../core/screen/motion.ts'
import { ringAround, type Ring } from './place-coach.ts'
import type { TourStep } from './tour-seen.ts'

const SETTLE_MS = 600
const STABLE_FRAMES = 3

const find = (root: HTMLElement, name: string | undefined) =>
  name ? root.querySelector<HTMLElement>(`[data-tour="${CSS.escape(name)}"]`) : null

const targetOf = (root: HTMLElement, { target, fallback }: TourStep) => find(root, target) ?? find(root, fallback)

/**
 * The part of the root in which the target is visible, after all scrolling elements between the two have cut it off.
 */
function visibleArea(target: HTMLElement, root: HTMLElement) {
  let { left, top, right, bottom } = root.getBoundingClientRect()
  for (let box = target.parentElement; box && box !== root; box = box.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(box)
    // Content that overflows such a box stays visible, so its edges don't count.
    if (overflowX === 'visible' && overflowY === 'visible') continue
    const edges = box.getBoundingClientRect()
    left = Math.max(left, edges.left)
    top = Math.max(top, edges.top)
    right = Math.min(right, edges.right)
    bottom = Math.min(bottom, edges.bottom)
  }
  // If the target is scrolled out completely, right may be less than left. No box fits into that,
  // so it counts as not visible.
  return { left, top, right, bottom }
}

function bringIntoView(target: HTMLElement, root: HTMLElement) {
  const [box, area] = [target.getBoundingClientRect(), visibleArea(target, root)]
  const isInside = box.left >= area.left && box.top >= area.top && box.right <= area.right && box.bottom <= area.bottom
  if (isInside) return
  target.scrollIntoView({ block: 'center', inline: 'nearest', behavior: scrollMotion() })
}

/** Keeps a ring around the step's target, even while the page is still moving. */
export function useTourRing(root: () => HTMLElement, step: () => TourStep | undefined) {
  const ring = ref<Ring>()
  const size = ref({ width: 0, height: 0 })
  const target = ref<HTMLElement | null>(null)
  /** Increases whenever measuring starts again, which stops the earlier run. */
  let run = 0

  function measure(): string {
    const current = step()
    const bounds = root().getBoundingClientRect()
    target.value = current ? targetOf(root(), current) : null
    size.value = { width: bounds.width, height: bounds.height }
    ring.value = target.value ? ringAround(target.value.getBoundingClientRect(), bounds) : undefined
    // Text can be compared by value between frames. A missing target gives `null`, which can come
    // to rest too.
    return JSON.stringify(ring.value ?? null)
  }

  async function settle(scroll: boolean) {
    run += 1
    const me = run
    const deadline = performance.now() + SETTLE_MS
    // Vue must first render what the step has changed, or the old elements would be measured.
    await nextTick()
    let before = ''
    let stable = 0
    const frame = () => {
      if (me !== run) return
      const now = measure()
      // The first frame never equals the empty start value, so a ring at rest takes four frames:
      // one to set `before` and three that repeat it.
      stable = now === before ? stable + 1 : 0
      before = now
      if (stable < STABLE_FRAMES && performance.now() < deadline) requestAnimationFrame(frame)
      else if (scroll && target.value) bringIntoView(target.value, root())
    }
    frame()
  }

  onMounted(() => settle(true))
  watch(step, () => settle(true))
  useEventListener(window, 'resize', () => settle(true))
  // Scroll events pass `false`, so that scrolling to the target doesn't ask for more scrolling.
  useEventListener(document, 'scroll', () => settle(false), { capture: true, passive: true })
  useResizeObserver(computed(root), () => settle(false))
  useResizeObserver(target, () => settle(false))
  onScopeDispose(() => (run += 1))

  return { ring, size }
}
