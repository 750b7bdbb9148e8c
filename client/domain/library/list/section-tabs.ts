import { computed, onScopeDispose, watch, type WritableComputedRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useContentSectionStore } from '../../posts/content-create.ts'

const SECTIONS = ['playlists', 'reviews'] as const
export type ContentSection = (typeof SECTIONS)[number]
/** How much the player has of each; unknown until it has been counted. */
export type SectionCounts = Readonly<Partial<Record<ContentSection, number | undefined>>>

const isSection = (tab: string): tab is ContentSection => SECTIONS.some((each) => each === tab)

/** Behind a library's own tabs, those of what else the player has made. Guests have none. */
export function useSectionTabs<Tab extends string>(
  libraryTab: Pick<WritableComputedRef<Tab>, 'value'>,
  counts: () => SectionCounts,
  testIdOf: (section: ContentSection) => string,
) {
  const { t } = useI18n()
  const session = useAuthenticationStore()
  const content = useContentSectionStore()
  const leave = () => (content.section = 'media')
  watch(
    () => session.isAuthenticated,
    (isSignedIn) => isSignedIn || leave(),
  )
  onScopeDispose(leave)

  return {
    sectionTabs: computed(() =>
      (session.isAuthenticated ? SECTIONS : []).map((value) => ({
        value,
        label: t(`pages.content.library.tabs.${value}`),
        count: counts()[value],
        attributes: { 'data-testid': testIdOf(value) } as const,
      })),
    ),
    /** The chosen one, when it isn't one of the library's. */
    section: computed(() => (content.section === 'media' ? undefined : content.section)),
    chosenTab: computed({
      get: (): Tab | ContentSection => (content.section === 'media' ? libraryTab.value : content.section),
      set(next) {
        content.section = isSection(next) ? next : 'media'
        if (!isSection(next)) libraryTab.value = next
      },
    }),
  }
}
