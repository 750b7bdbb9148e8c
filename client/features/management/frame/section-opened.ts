import { until } from '@vueuse/core'
import { computed, inject, type InjectionKey, provide, type Ref } from 'vue'

/** The keys of the open sections. */
export const managementOpenSections: InjectionKey<Readonly<Ref<readonly string[]>>> = Symbol('managementOpenSections')
const managementSectionOpened: InjectionKey<Readonly<Ref<boolean>>> = Symbol('managementSectionOpened')

/** For a section's panel: provides its content with whether it is open. */
export function provideSectionOpened(value: () => string) {
  const open = inject(managementOpenSections, undefined)
  const isOpen = computed(() => open?.value.includes(value()) ?? true)
  provide(managementSectionOpened, isOpen)
  return isOpen
}

/** Whether the section around this component is open. Always true outside of sections. */
export const useSectionOpened = () =>
  inject(
    managementSectionOpened,
    computed(() => true),
  )

export const onSectionFirstOpen = (load: () => unknown) => void until(useSectionOpened()).toBe(true).then(load)
