import { defineStore } from 'pinia'
import { ref } from 'vue'

/** A full-screen swipe page takes the phone's capsule over with its own actions. */
export const useSwipeNavDockStore = defineStore('swipe-nav-dock', () => {
  const active = ref(false)
  const showingActions = ref(true)

  const set = (isActive: boolean) => () => {
    active.value = isActive
    showingActions.value = true
  }

  return {
    active,
    showingActions,
    activate: set(true),
    deactivate: set(false),
    toggle() {
      showingActions.value = !showingActions.value
    },
  }
})
