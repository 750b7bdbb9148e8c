import { whenever } from '@vueuse/core'
import { computed, nextTick, ref, watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { getBridge, isDesktop, recorderAvailable } from '../../core/build.ts'
import {
  DESKTOP_SETTINGS_CLOSED,
  settingsSheetOpen,
  takeSettingsRequest,
  type SettingsSection,
} from '../../core/navigation/settings-sheet.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useClipCloudChoices } from '../../domain/cloud/cloud-choices.ts'
import { useCreatorDashboard } from '../../domain/creators/creator-dashboard.ts'
import { useStreamingState } from '../../domain/streaming/streaming-state.ts'
import { sectionBodies } from './section-bodies.ts'
import {
  accountSettingsSections,
  availableDesktopSections,
  isDesktopSettingsSection,
  resolveSettingsSection,
  type SectionDescriptor,
} from './sections.ts'

const ANCHOR_RETRY_MS = 150
const ANCHOR_RETRIES = 20
/** Of the tabs, only the open one, as focusing another one would open it. */
const FIRST_CONTROL = '[role="tab"][aria-selected="true"], button:enabled:not([role="tab"]), input:enabled'

/** The sections that are available to this player on this machine, in two groups. */
function useSections() {
  const session = useAuthenticationStore()
  const streaming = useStreamingState()
  const cloudChoices = useClipCloudChoices()
  const { dashboard, load: loadDashboard } = useCreatorDashboard()
  /**
   * Players who record streams always have this section, so that they can turn it off even if the service doesn't allow
   * it any more.
   */
  const recordsStreams = ref(false)

  const account = computed(() =>
    (session.isAuthenticated ? accountSettingsSections(dashboard.value !== undefined) : []).filter(hasBody),
  )
  const desktop = computed(() =>
    isDesktop()
      ? availableDesktopSections({
          recorder: recorderAvailable(),
          cloudStore: cloudChoices.available.value,
          streaming: streaming.vodImportEnabled || recordsStreams.value,
          developer: getBridge()?.isStagingBuild === true,
        }).filter(hasBody)
      : [],
  )
  async function noteStreams() {
    await streaming.readCaptureSettings()
    recordsStreams.value = streaming.captureSettings?.captureEnabled === true
  }
  // Both values belong to the account, which may change while the settings are open.
  watch(
    [settingsSheetOpen, () => session.currentUser?.userId] as const,
    ([isOpen, userId]) => {
      if (!isOpen) return
      void streaming.refreshTwitch(userId)
      void noteStreams()
      void cloudChoices.load(userId)
      void loadDashboard(userId, true)
    },
    { immediate: true },
  )
  return { account, desktop }
}
const hasBody = ({ id }: SectionDescriptor) => id in sectionBodies

/** Which section is open, and which setting in it was requested. `pane` is the part that scrolls. */
export function useSettingsSheet(pane: Readonly<Ref<HTMLElement | null>>) {
  const { t } = useI18n()
  const { account, desktop } = useSections()
  /** Kept while the settings are closed, and until a section becomes available that isn't yet. */
  const requested = ref<SettingsSection>()
  const anchor = ref<string>()
  /** Narrow windows show either the list of sections or one of them. */
  const isSectionShown = ref(false)

  const section = computed(() => resolveSettingsSection(requested.value, [...account.value, ...desktop.value]))

  function show(id: SettingsSection) {
    requested.value = id
    anchor.value = undefined
    isSectionShown.value = true
    pane.value?.scrollTo({ top: 0 })
  }

  // A section may also be requested while the settings are open.
  watch(
    takeSettingsRequest,
    (request) => {
      if (!request) return
      show(request.section)
      anchor.value = request.anchor
    },
    { immediate: true },
  )
  whenever(
    () => !settingsSheetOpen.value,
    () => {
      isSectionShown.value = false
      anchor.value = undefined
      window.dispatchEvent(new Event(DESKTOP_SETTINGS_CLOSED))
    },
  )

  /**
   * Moves the focus to a setting. If another setting has disabled it, that one gets the focus: the nearest enabled
   * control above.
   */
  function focusIn(element: Element) {
    const isAbove = (control: Element) => control.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING
    const controls = [...(pane.value?.querySelectorAll<HTMLElement>(FIRST_CONTROL) ?? [])]
    const own = element.querySelector<HTMLElement>(FIRST_CONTROL)
    if (own) own.focus({ preventScroll: true })
    else controls.findLast(isAbove)?.focus()
  }

  /** The requested setting may still be loading. */
  watch(
    [anchor, () => section.value?.id, settingsSheetOpen],
    async (_now, _before, onCleanup) => {
      let isStale = false
      onCleanup(() => (isStale = true))
      for (let retry = 0; retry <= ANCHOR_RETRIES; retry++) {
        await nextTick()
        if (isStale || !anchor.value || !settingsSheetOpen.value) return
        const element = pane.value?.querySelector(`#${CSS.escape(anchor.value)}`)
        if (element) {
          element.scrollIntoView({ block: 'start' })
          focusIn(element)
          anchor.value = undefined
          return
        }
        await new Promise((resolve) => setTimeout(resolve, ANCHOR_RETRY_MS))
      }
    },
    { immediate: true, flush: 'post' },
  )

  return {
    account,
    desktop,
    section,
    isSectionShown,
    show,
    labelOf: ({ id }: SectionDescriptor) =>
      t(`${isDesktopSettingsSection(id) ? 'desktop.settings' : 'settings'}.sections.${id}`),
  }
}
