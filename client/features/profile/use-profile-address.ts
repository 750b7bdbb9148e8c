import { computed, ref, watch } from 'vue'
import { useRoute, useRouter, type LocationQuery } from 'vue-router'
import { historyBackEntry } from '../../core/navigation/back-target.ts'
import type { ProfileView } from '../../domain/profiles/links/profile-links.ts'

const PROFILE_TABS = ['posts', 'ratings', 'playlists'] as const
export type ProfileTab = (typeof PROFILE_TABS)[number]

const viewIn = ({ view }: LocationQuery): ProfileView | undefined =>
  view === 'profile' || view === 'shared' ? view : undefined

/** The form of the profile and the list that the address asks for. */
export function useProfileAddress() {
  const [route, router] = [useRoute(), useRouter()]
  const ownName = route.name
  const chosen = ref<ProfileView>()
  /** The viewer came here by a player's link, so the rest of the client is hidden. */
  const isOpenedDirectly = ref(false)

  watch(
    () => route.path,
    (path) => {
      if (route.name !== ownName) return // the player is leaving the page
      chosen.value = undefined
      isOpenedDirectly.value = viewIn(route.query) === 'shared' && historyBackEntry(path) === undefined
    },
    { immediate: true },
  )
  watch(
    () => viewIn(route.query),
    (view) => (chosen.value = view ?? chosen.value),
    { immediate: true },
  )

  const view = computed(() => viewIn(route.query) ?? chosen.value ?? 'profile')
  watch(view, () => (isOpenedDirectly.value = false))

  return {
    view,
    setView(next: ProfileView) {
      chosen.value = next
      void router.replace({ query: { ...route.query, view: next } })
    },
    tab: computed(() => PROFILE_TABS.find((tab) => tab === route.query['tab'])),
    closeTab: () => void router.replace({ query: viewIn(route.query) ? { view: view.value } : {} }),
    isOpenedDirectly,
  }
}
