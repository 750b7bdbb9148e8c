/*
 * Derives from the captures page whether the current tab is empty, which facts explain it, and
 * what each offered action does. Emptiness is judged by the grid's groups, while the facts compare
 * earlier stages of the view's lists, so that a filter or source hiding everything can be told
 * from a library with nothing in it. All of it is computed from the page's refs and follows them.
 */
import { computed, reactive, type Ref } from 'vue'
import { OPEN_DESKTOP_SETTINGS, requestSettingsSheet } from '../../core/navigation/settings-sheet.ts'
import { isInFrame } from '../../shell/frame-guests.ts'
import { keepFocus } from '../../widgets/overlay/focus-moves.ts'
import { useClippingState } from './list/clipping-state.ts'
import type { EmptyAction, EmptyFacts } from './list/empty-reason.ts'
import type { CapturesPage } from './use-captures-page.ts'

/** Whether a tab is empty, why, and what the player can do about it. */
export function useEmptyLibrary(page: CapturesPage, groups: Readonly<Ref<readonly { cells: readonly unknown[] }[]>>) {
  const { local, cloud, view, sources, streams } = page
  const clipping = useClippingState()

  // A group without cells doesn't count as content, and having no groups at all is empty too.
  const isEmpty = computed(() => groups.value.every(({ cells }) => cells.length === 0))
  /** A failed load is only shown if something could be missing because of it, not if a search finds nothing. */
  const isMissingSome = computed(() => {
    const isBlank = view.items.value.length === 0
    // With 12 items loaded and a search that matches none, a failed load isn't reported, unless
    // the source is 'shared' and the cloud was what failed.
    return (isBlank && local.failed.value) || (cloud.hasFailed.value && (isBlank || view.source.value === 'shared'))
  })
  const actions: Record<EmptyAction, () => unknown> = {
    // Loads only the side that failed. For the other one the array holds false, which Promise.all
    // accepts as a finished value.
    retry: () => Promise.all([local.failed.value && local.init(), cloud.hasFailed.value && cloud.load()]),
    showAllSources: () => (view.source.value = 'both'),
    clearFilters: view.clearFilters,
    openFolder: local.openCaptureFolder,
    openSettings: () => window.dispatchEvent(new Event(OPEN_DESKTOP_SETTINGS)),
    importExisting: sources.openOnboarding,
    locateFolder: sources.addFolder,
    streamSettings: () => requestSettingsSheet('streaming'),
    makeTemplate: () => view.switchTab('styles'),
    pickClip: () => view.switchTab('clips'),
  }

  // The reactive object unwraps the computed values, so they are read without .value.
  return reactive({
    isEmpty,
    isWaiting: computed(
      () => local.loading.value || (isEmpty.value && (local.scanning.value || cloud.isLoading.value)),
    ),
    facts: computed<EmptyFacts>(() => ({
      tab: view.tab.value,
      hasFailed: isMissingSome.value,
      isHiddenBySource: view.tab.value === 'clips' && view.source.value !== 'both' && view.found.value.length > 0,
      isFiltered: view.items.value.length > 0,
      clipHotkey: clipping.hotkey.value,
      screenshotHotkey: local.captureHotkey.value || 'F6',
      isClippingOn: clipping.isOn.value,
      isSupported: local.summary.value?.supported !== false,
      hasDeclinedImport: local.consent.value === 'declined',
      hasStreamSettings: streams.state.vodImportEnabled && isInFrame('settings'),
    })),
    act: (action: EmptyAction) => keepFocus(async () => actions[action]()),
  })
}
