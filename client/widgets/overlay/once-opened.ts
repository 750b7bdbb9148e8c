import { whenever } from '@vueuse/core'
import { readonly, ref, type Ref } from 'vue'

/** Turns true with the first opening, and stays so: a dialog is fetched then, and may leave with its animation. */
export function useOnceOpened(isOpen: Readonly<Ref<boolean>>) {
  const wasOpened = ref(isOpen.value)
  whenever(isOpen, () => (wasOpened.value = true), { once: true, flush: 'sync' })
  return readonly(wasOpened)
}
