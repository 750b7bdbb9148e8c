import { whenever } from '@vueuse/core'
import { readonly, ref, type Ref } from 'vue'

/**
 * Becomes true when a dialog is first opened, and stays true. Use it to load the dialog only then, and to keep it for
 * its closing animation.
 */
export function useOnceOpened(isOpen: Readonly<Ref<boolean>>) {
  const wasOpened = ref(isOpen.value)
  whenever(isOpen, () => (wasOpened.value = true), { once: true, flush: 'sync' })
  return readonly(wasOpened)
}
