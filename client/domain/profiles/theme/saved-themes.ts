import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { api, authJsonConfig, path, withRequestKey } from '../../../core/service/http.ts'
import { unlessGone } from '../../../core/service/quiet.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { onSessionEnd } from '../../../core/session/teardown.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Profile } from '../profile.ts'
import { copyableTheme, type ProfileTheme } from './theme.ts'

export const MAX_SAVED_THEMES = 20

export interface SavedTheme {
  readonly savedProfileThemeId: string
  readonly name: string
  readonly theme: ProfileTheme
}

const addressOf = (userId: string) => path`/api/users/${userId}/profile/saved-themes`

/** The themes that the signed-in player has put aside. Every call fails with what the service said. */
export const useSavedThemes = defineStore('saved-profile-themes', () => {
  const themes = shallowRef<readonly SavedTheme[]>([])
  const loadedFor = ref<string>()
  /** Goes up with every change, so that a list that was on its way then is read again. */
  let changes = 0

  function forget() {
    changes++
    themes.value = []
    loadedFor.value = undefined
  }
  onSessionEnd('saved profile themes', forget)

  function keep(saved: SavedTheme) {
    changes++
    const isSame = ({ savedProfileThemeId }: SavedTheme) => savedProfileThemeId === saved.savedProfileThemeId
    themes.value = themes.value.some(isSame)
      ? themes.value.map((each) => (isSame(each) ? saved : each))
      : [...themes.value, saved]
    return saved
  }

  /** What failed last, and its key: when only the answer was lost, trying again brings no second theme. */
  let failed = { wish: '', key: '' }
  async function postOnce<Answer>(address: string, body: object) {
    const wish = JSON.stringify([address, body])
    const key = failed.wish === wish ? failed.key : crypto.randomUUID()
    failed = { wish, key }
    const answer = await api.post<Answer>(address, body, withRequestKey(authJsonConfig(), key))
    failed = { wish: '', key: '' }
    return answer
  }

  async function load(userId: string): Promise<void> {
    if (loadedFor.value === userId) return
    const before = changes
    const list = await api.get<readonly SavedTheme[]>(addressOf(userId), authJsonConfig())
    if (before !== changes) return load(userId)
    themes.value = list
    loadedFor.value = userId
  }

  return {
    themes,
    load,
    create: async (userId: string, name: string, theme: ProfileTheme) =>
      keep(await postOnce<SavedTheme>(addressOf(userId), { name, theme })),
    update: async (userId: string, id: string, change: Pick<SavedTheme, 'name' | 'theme'>) =>
      keep(await api.patch<SavedTheme>(`${addressOf(userId)}${path`/${id}`}`, change, authJsonConfig())),
    async remove(userId: string, id: string) {
      await unlessGone(api.delete(`${addressOf(userId)}${path`/${id}`}`, authJsonConfig()))
      changes++
      themes.value = themes.value.filter(({ savedProfileThemeId }) => savedProfileThemeId !== id)
    },
    async importYaml(userId: string, yaml: string) {
      const { theme } = await postOnce<{ theme: SavedTheme }>(`${addressOf(userId)}/import`, { yaml })
      return keep(theme)
    },
  }
})

/** Copies another player's theme into the signed-in player's own collection. */
export function useThemeAdoption() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const saved = useSavedThemes()

  return async ({ displayName, profileTheme }: Pick<Profile, 'displayName' | 'profileTheme'>) => {
    const { currentUser } = session
    if (!currentUser || !profileTheme) return
    const name = t('pages.profile.editor.design.adoptedName', { name: displayName })
    try {
      await saved.create(currentUser.userId, name, copyableTheme(profileTheme))
      toast.showSuccess(t('pages.profile.editor.design.adopted'))
    } catch {
      toast.showError(t('pages.profile.editor.design.adoptError'))
    }
  }
}
