/*
 * Builds the tab bar of the cloud library from two kinds of tabs: those whose clips the cloud
 * lists, and those that exist only on the desktop. The selected tab is the desktop one if it is
 * set, otherwise the library's kind. Selecting a desktop tab therefore leaves the library and its
 * loaded list as they were.
 */
import { computed, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { CloudClipTab } from '../../../domain/cloud/index.ts'
import type { CloudLibrary } from './use-cloud-library.ts'

/** The contents of these tabs are only on the player's PC. */
const DESKTOP_TABS = ['styles', 'vods'] as const
type DesktopTab = (typeof DESKTOP_TABS)[number]
const MEDIA_TABS: readonly CloudClipTab[] = ['screenshots', 'clips', 'renders']

const isDesktopTab = (tab: string): tab is DesktopTab => DESKTOP_TABS.some((each) => each === tab)
/** The texts call them by their short name. */
const textNameOf = (tab: CloudClipTab) => (tab === 'screenshots' ? 'snips' : tab)

export function useCloudTabs({ kind, showKind, counts }: CloudLibrary) {
  const { t } = useI18n()
  const desktopOnlyTab = ref<DesktopTab>()
  // The label uses the short text name, while the value and test id keep the tab's real name:
  // 'screenshots' is labelled by the key for 'snips'.
  const tabOf = (value: CloudClipTab | DesktopTab, name: string, count?: number) => ({
    value,
    label: t(`pages.content.library.tabs.${name}`),
    count,
    attributes: { 'data-testid': `cloud-tab-${value}` } as const,
  })

  return {
    desktopOnlyTab,
    mediaTab: computed(() => textNameOf(kind.value)),
    tabs: computed(() => [
      ...MEDIA_TABS.map((value) => tabOf(value, textNameOf(value), counts.kinds.value?.[value])),
      ...DESKTOP_TABS.map((value) => tabOf(value, value)),
    ]),
    tab: computed({
      get: () => desktopOnlyTab.value ?? kind.value,
      set(next) {
        // Has to be emptied for a media tab, because a desktop tab that is still set would hide
        // the kind.
        desktopOnlyTab.value = isDesktopTab(next) ? next : undefined
        if (!isDesktopTab(next)) showKind(next)
      },
    }),
  }
}
