import { computed, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute, useRouter, type RouteLocationRaw, type RouteLocationResolved } from 'vue-router'
import { isDesktop } from '../build.ts'
import { useIsLeaving } from './leaving.ts'

const pathOf = (address: string) => address.replace(/[?#].*$/, '')

/** The page before this one in the history, unless it is this page itself (after a reload or a new query). */
export function historyBackEntry(currentPath: string): string | undefined {
  const { back } = (window.history.state ?? {}) as { back?: unknown }
  return typeof back === 'string' && back !== '' && pathOf(back) !== currentPath ? back : undefined
}

/** A page's name from its `backLabel`, under `labels.backTo` or `labels.pageName`; empty when it has none. */
export function usePageLabel() {
  const { t } = useI18n()
  return (group: 'backTo' | 'pageName', { meta, params }: Pick<RouteLocationResolved, 'meta' | 'params'>) => {
    const name = typeof meta.backLabel === 'function' ? meta.backLabel(params) : meta.backLabel
    const values = Object.entries(params).map(([key, value]) => [key, Array.isArray(value) ? value.join('/') : value])
    return name ? t(`labels.${group}.${name}`, Object.fromEntries(values)) : ''
  }
}

/** Where a page's own back link leads: to the page before it in this tab, else to `fallback`. */
export function useBackTarget(fallback: RouteLocationRaw) {
  const { t } = useI18n()
  const [route, router, pageLabel] = [useRoute(), useRouter(), usePageLabel()]
  const ownName = route.name
  const target = ref<string>()

  watch(
    () => route.path,
    (path) => {
      if (route.name === ownName) target.value = historyBackEntry(path)
    },
    { immediate: true },
  )

  const resolved = computed(() => router.resolve(target.value ?? fallback))

  async function goBack() {
    if (target.value === undefined) await router.push(fallback)
    else if (target.value === historyBackEntry(route.path)) router.back()
    else await router.push(target.value)
  }

  return {
    href: computed(() => resolved.value.href),
    label: computed(() => pageLabel('backTo', resolved.value) || t('labels.back')),
    goBack,
  }
}

/**
 * The way back from a page that looks like a window, for after its closing animation. If the player has followed a link
 * meanwhile, it does nothing.
 */
export function useBackFromWindow(fallback: RouteLocationRaw) {
  const { goBack } = useBackTarget(fallback)
  const isLeaving = useIsLeaving()
  return async () => {
    if (!isLeaving()) await goBack()
  }
}

/** Whether the desktop's title bar already offers the way back. */
export function useHasInAppBack() {
  const route = useRoute()
  return computed(() => {
    void route.fullPath // the history's state isn't observable; it changes with the route
    return isDesktop() && Boolean((window.history.state as { back?: unknown } | null)?.back)
  })
}
