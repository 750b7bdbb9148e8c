import { computed, onScopeDispose, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { isDesktop } from '../build.ts'

interface OpenOverlay {
  dismiss(): void
  closable(): boolean
  /** Wins over every other overlay until it goes. */
  hold: boolean
  /** Covers the page, as a dialog does. A menu leaves the page usable. */
  covers: boolean
}

const MOUSE_BACK_BUTTON = 3

const overlays = shallowRef<readonly OpenOverlay[]>([])
const top = computed(() => overlays.value.findLast((each) => each.hold) ?? overlays.value.at(-1))

export const hasOverlay = computed(() => overlays.value.some(({ covers }) => covers))
/** How many of them lie over the page and can be closed now. */
export const closableOverlays = computed(
  () => overlays.value.filter(({ covers, closable }) => covers && closable()).length,
)
export const canDismissTop = computed(() => top.value?.closable() ?? false)
export const isBackBlocked = computed(() => top.value !== undefined && !top.value.closable())

function register(open: MaybeRefOrGetter<boolean>, overlay: OpenOverlay) {
  const remove = () => {
    overlays.value = overlays.value.filter((each) => each !== overlay)
  }
  watch(
    () => toValue(open),
    (isOpen) => {
      remove()
      if (isOpen) overlays.value = [...overlays.value, overlay]
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(remove)
}

/** While `open` holds, going back closes this overlay before it leaves the page. */
export function useBackDismiss(
  open: MaybeRefOrGetter<boolean>,
  dismiss: () => void,
  closable: MaybeRefOrGetter<boolean> = true,
  { covers = true } = {},
) {
  register(open, { dismiss, closable: () => toValue(closable), hold: false, covers })
}

/** While `held` holds, going back does nothing at all. */
export function holdBackDismiss(held: MaybeRefOrGetter<boolean>) {
  register(held, { dismiss() {}, closable: () => false, hold: true, covers: true })
}

/** Handles one request to go back; false leaves it to the router. */
export function dismissTop(): boolean {
  const overlay = top.value
  if (!overlay) return false
  if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
  else if (overlay.closable()) overlay.dismiss()
  return true
}

/** The mouse's back button closes overlays first, too. */
export function installMouseBack() {
  if (!isDesktop()) return
  const options = { capture: true }
  // Without this, pressing beside a panel would close it, and the release would then leave the page as well.
  window.addEventListener('pointerdown', (event) => isMouseBack(event) && event.stopPropagation(), options)
  window.addEventListener('mouseup', (event) => isMouseBack(event) && dismissTop() && event.preventDefault(), options)
}

const isMouseBack = ({ button }: MouseEvent) => button === MOUSE_BACK_BUTTON
