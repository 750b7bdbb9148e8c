/*
 * Builds the toolbar's menu as a computed list, so that it follows the tab, a running scan and the
 * language. The entries only carry a key, and the caller has to run the command for it.
 */
import { computed, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { MenuEntry } from '../../../widgets/KestovaMenu.vue'
import type { MediaTab } from './use-library-view.ts'

export type LibraryCommand = 'refresh' | 'openFolder' | 'folders' | 'supportedGames' | 'cloudSettings'
/**
 * Narrows the key, so that an entry with an unknown command doesn't compile.
 */
type Entry = MenuEntry & { readonly key: LibraryCommand }

/** The entries of the toolbar's menu on each tab. */
export function useLibraryCommands(
  tab: Readonly<Ref<MediaTab>>,
  isScanning: Readonly<Ref<boolean>>,
  hasCloudSettings: Readonly<Ref<boolean>>,
) {
  const { t } = useI18n()
  // Each condition adds its entries or an empty list, which keeps the order fixed. On clips with
  // cloud settings: refresh, folders, supportedGames, cloudSettings.
  return computed<readonly Entry[]>(() => [
    { key: 'refresh', label: t('pages.captures.toolbar.refresh'), icon: 'tabler-refresh', disabled: isScanning.value },
    ...(tab.value === 'snips'
      ? [{ key: 'openFolder', label: t('pages.captures.toolbar.openFolder'), icon: 'tabler-folder-open' } as const]
      : []),
    ...(tab.value === 'clips'
      ? ([
          { key: 'folders', label: t('pages.captures.folders.manage'), icon: 'tabler-folder' },
          { key: 'supportedGames', label: t('wins.supported.open'), icon: 'tabler-device-gamepad' },
        ] as const)
      : []),
    ...(hasCloudSettings.value
      ? [{ key: 'cloudSettings', label: t('pages.captures.cloudChoices.reopen'), icon: 'tabler-cloud' } as const]
      : []),
  ])
}
