import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { Profile } from '../../../../domain/profiles/profile.ts'
import type { SavedTheme } from '../../../../domain/profiles/theme/saved-themes.ts'
import {
  copyableTheme,
  overlayTheme,
  paletteOf,
  type ProfileTheme,
  themesEqual,
} from '../../../../domain/profiles/theme/theme.ts'
import { profileThemeApi } from '../../../../domain/profiles/theme/themes-api.ts'

/** The choices for a theme that is being made or changed. */
interface ThemePlan {
  /** The theme that is being changed; undefined for a new one. */
  readonly saved: SavedTheme | undefined
  readonly base: ProfileTheme
  readonly colors: Pick<ReturnType<typeof paletteOf>, 'page' | 'card' | 'text' | 'accent'>
  name: string
}

/** The theme of a profile while it is being edited. */
export const useThemeDraft = defineStore('profile-theme-draft', () => {
  const userId = ref<string>()
  const saved = shallowRef<ProfileTheme>({})
  const theme = shallowRef<ProfileTheme>({})
  /** Kept while the player is on another tab. */
  const plan = ref<ThemePlan>()
  /** Increases with every change, so that late answers can be ignored. */
  let revision = 0
  const isDirty = computed(() => !themesEqual(theme.value, saved.value))
  const isPlanning = computed(() => {
    if (!plan.value) return false
    const { saved: known, base, colors, name } = plan.value
    const before = paletteOf(base)
    const isRecolored = Object.entries(colors).some(([part, color]) => color !== before[part as keyof typeof before])
    return isRecolored || name !== (known?.name ?? '')
  })

  function set(next: ProfileTheme) {
    revision++
    theme.value = next
  }

  /** Removed fields are sent as `null`, or the service would keep them. */
  const withGaps = () => ({
    ...Object.fromEntries(Object.keys(saved.value).map((field) => [field, null])),
    ...theme.value,
  })

  return {
    theme,
    set,
    plan,
    /** Whether a theme is unfinished. Saving the profile doesn't save it. */
    isPlanning,
    planTheme(known?: SavedTheme) {
      const base = known?.theme ?? theme.value
      const { page, card, text, accent } = paletteOf(base)
      plan.value = { saved: known, base, colors: { page, card, text, accent }, name: known?.name ?? '' }
    },
    begin(profile: Profile) {
      plan.value = undefined
      userId.value = profile.userId
      saved.value = copyableTheme(profile.profileTheme)
      set(saved.value)
    },
    follow(profile: Profile) {
      const [stored, now] = [saved.value, copyableTheme(profile.profileTheme)]
      const names = Object.keys({ ...stored, ...theme.value }) as (keyof ProfileTheme)[]
      const changed = names.filter((name) => (stored[name] ?? null) !== (theme.value[name] ?? null))
      saved.value = now
      theme.value = { ...now, ...Object.fromEntries(changed.map((name) => [name, theme.value[name] ?? null])) }
    },
    changeCount: () => Number(isDirty.value),
    discard: () => set(saved.value),
    written: () => theme.value,
    resume: set,
    preview(profile: Profile): Profile {
      return isDirty.value ? { ...profile, profileTheme: { ...profile.profileTheme, ...withGaps() } } : profile
    },
    async save() {
      if (!userId.value || !isDirty.value) return
      const sent = revision
      saved.value = copyableTheme(await profileThemeApi.update(userId.value, withGaps()))
      if (revision === sent) set(saved.value)
    },
    /** Adds the answer to the draft, unless the player has changed something meanwhile. */
    async adopt(coming: Promise<ProfileTheme>) {
      const asked = revision
      const brought = await coming
      if (revision === asked) set(overlayTheme(theme.value, brought))
    },
  }
})
