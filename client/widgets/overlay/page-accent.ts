import { computed, inject, provide, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'

const PAGE_ACCENT: InjectionKey<() => string | undefined> = Symbol('page accent')

/**
 * A themed page (a player's profile) tells its colour here. Dialogs and menus are drawn at the end of the document,
 * out of reach of the page's own style, and take it over.
 */
export function providePageAccent(accent: MaybeRefOrGetter<string | undefined>) {
  provide(PAGE_ACCENT, () => toValue(accent))
}

export function usePageAccent(ignored: MaybeRefOrGetter<boolean> = false) {
  const accent = inject(PAGE_ACCENT, () => undefined)
  return computed(() => {
    const color = toValue(ignored) ? undefined : accent()
    return color ? { class: 'accent-scope', style: { '--accent': color } } : {}
  })
}
