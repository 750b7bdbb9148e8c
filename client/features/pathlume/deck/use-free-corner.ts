import { onBeforeUnmount, onMounted } from 'vue'

const FLOATING_ACTIONS = '--app-floating-actions'

/** The deck reaches into the window's corner, so that the buttons which float there go. */
export function useFreeCorner() {
  const { style } = document.documentElement
  onMounted(() => style.setProperty(FLOATING_ACTIONS, 'hidden'))
  onBeforeUnmount(() => style.removeProperty(FLOATING_ACTIONS))
}
