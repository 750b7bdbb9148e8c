/*
 * Assembles the state of the profile page from smaller composables and returns it as one object.
 * The loaded player sits in the shared profile store; the address, the visitor's actions and the
 * editor build on it. From these comes `shown`, the profile as it should look right now, which in
 * turn decides the font, the theme and the widgets.
 */
import { useMediaQuery } from '@vueuse/core'
import { computed, watch } from 'vue'
import { profileSummary } from '../../../shared/page-summaries.ts'
import { isPhone } from '../../core/build.ts'
import { usePageHead } from '../../core/navigation/document-head.ts'
import { useBareFrame } from '../../core/navigation/route-meta.ts'
import { SHEET_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import type { Profile } from '../../domain/profiles/profile.ts'
import { fontStackOf, loadProfileFonts } from '../../domain/profiles/theme/fonts.ts'
import { themeTokens } from '../../domain/profiles/theme/theme-tokens.ts'
import { toVisitorProfile } from '../../domain/profiles/visitor-view.ts'
import { profileWidgets } from '../../domain/profiles/widgets.ts'
import { providePageTheme } from '../../widgets/overlay/page-theme.ts'
import { useProfileEditing } from './editor/use-profile-editing.ts'
import { useProfileViewStore } from './profile-view.ts'
import { useProfileAddress } from './use-profile-address.ts'
import { useProfileCounts } from './use-profile-counts.ts'
import { useViewedProfile } from './use-viewed-profile.ts'
import { useVisitorActions } from './use-visitor-actions.ts'

const LONGEST_DESCRIPTION = 200

function descriptionOf(player: Profile) {
  const { description } = profileSummary(player)
  // Exactly 200 characters stay as they are. A text of 250 keeps its first 197, loses any space at
  // the cut and gains a single ellipsis character, so it ends with 198 at most.
  return description.length > LONGEST_DESCRIPTION
    ? `${description.slice(0, LONGEST_DESCRIPTION - 3).trimEnd()}…`
    : description
}

function useProfileHead() {
  const store = useProfileViewStore()
  usePageHead({
    title: () => store.viewedUser?.displayName,
    description: () => store.viewedUser && descriptionOf(store.viewedUser),
    // `||` rather than `??`, so that an empty banner link also leads on to the profile picture,
    // and an empty picture link to no image.
    image: () => store.viewedUser?.bannerImageLink || store.viewedUser?.profilePictureLink || undefined,
    ogType: 'profile',
  })
}

/** Everything about an open profile: its data, what this viewer may see, and what they can do. */
export function useProfilePage() {
  const store = useProfileViewStore()
  const session = useAuthenticationStore()
  // Has to run before `useVisitorActions`: it resets the viewed user in the store, and the
  // visitor's part reads that user at once to record a visit.
  const read = useViewedProfile()
  const address = useProfileAddress()
  const visitor = useVisitorActions(read.refresh)

  const isNarrow = useIsMobile(SHEET_WIDTH)
  const isPhoneLayout = computed(() => isPhone() || isNarrow.value)
  const isWide = useMediaQuery('(min-width: 1024px)')
  const editing = useProfileEditing({ ...address, isPhoneLayout, isWide })

  // The visitor preview takes precedence over the editor's preview. The page head and the counts
  // read the stored player instead, so they don't follow either preview.
  const shown = computed(() =>
    store.viewedUser && store.previewAsVisitor ? toVisitorProfile(store.viewedUser) : editing.preview.value,
  )
  // No id is passed on for a restricted profile, so its totals are not requested and stay null.
  const { counts, areCounted } = useProfileCounts(() =>
    store.viewedUser?.profileRestricted ? undefined : store.viewedUser?.userId,
  )

  const font = computed(() => shown.value?.profileTheme?.customFont)
  const theme = computed(() => themeTokens(shown.value?.profileTheme, font.value ? fontStackOf(font.value) : undefined))
  // Runs at once and again whenever another font is wanted, which includes one that is only being
  // tried out in the editor. Profiles without a custom font don't load any.
  watch(font, (wanted) => wanted && void loadProfileFonts(), { immediate: true })
  providePageTheme(theme)
  useBareFrame(() => address.isOpenedDirectly.value)
  useProfileHead()

  return {
    ...address,
    ...visitor,
    read,
    shown,
    theme,
    editing,
    isPhoneLayout,
    /** Guests of the desktop app see the button, too, and are asked to sign in. */
    canFollow: computed(() => visitor.isVisitor.value || session.isGuest),
    areCounted,
    widgets: computed(() => (shown.value ? profileWidgets(shown.value, counts.value, store.isOwnerView) : [])),
  }
}
