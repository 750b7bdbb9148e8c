/*
 * Holds the signed-in player's saved themes in a Pinia store and keeps that list in step with the
 * service. One lazy read fetches it; afterwards each successful creation, update, import or
 * deletion is folded into the loaded list instead of fetching everything again. Creation and
 * import share a guard that reuses the request key of a failed attempt. A separate composable
 * saves the looks of another player's profile through the same store and reports the outcome in a
 * toast.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import type { SavedTheme, ThemeLooks } from '../../../../shared/service/profiles.ts'
import { ask } from '../../../core/service/ask.ts'
import type { ReadResult } from '../../../core/service/page.ts'
import { isGone, logged, readResult } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Profile } from '../profile.ts'
import { copyableTheme } from './theme.ts'

export type { SavedTheme } from '../../../../shared/service/profiles.ts'

export const MAX_SAVED_THEMES = 20

/**
 * Given as `needs` wherever an answer holds a theme: bare for one theme, in an array for the list
 * and under `theme` for an import.
 */
const SAVED_THEME = { savedProfileThemeId: '', name: '', theme: {} } as const

/**
 * The themes that the signed-in player has put aside. Deleting one answers false when it may still be there; every other
 * change fails with what the service said.
 */
export const useSavedThemes = defineStore('saved-profile-themes', () => {
  const session = useAuthenticationStore()
  const read = useRead(readOwn, { isLazy: true })

  async function readOwn(): Promise<ReadResult<readonly SavedTheme[]>> {
    const userId = session.currentUser?.userId
    // Nobody signed in means an empty list, without a request.
    if (!userId) return { status: 'ok', data: [] }
    const themes = ask('GET /api/users/:userId/profile/saved-themes', { userId }, { needs: [SAVED_THEME] })
    return readResult(themes, 'Error loading saved themes:')
  }

  // Applies a change that the service has already accepted. A loaded list is updated in place of a
  // new request. While a first load is running, its answer may predate the change, so the list is
  // asked for again. In other states nothing happens here, and a later load has to bring the
  // change.
  function change(update: (themes: readonly SavedTheme[]) => readonly SavedTheme[]) {
    if (read.data) read.put(update(read.data))
    else if (read.status === 'loading') void read.refresh()
  }

  function keep(saved: SavedTheme) {
    // A known id is replaced where it stands, which keeps the order and avoids duplicates if the
    // service answers with a theme already listed; a new id goes to the end.
    const isSame = ({ savedProfileThemeId }: SavedTheme) => savedProfileThemeId === saved.savedProfileThemeId
    change((themes) => (themes.some(isSame) ? themes.map((each) => (isSame(each) ? saved : each)) : [...themes, saved]))
    return saved
  }

  /**
   * The last failed attempt with its key, so that another attempt doesn't create a second theme if only the answer was
   * lost.
   */
  let failed = { wish: '', key: '' }
  // Runs `make` with a key that stays the same while the same wish keeps failing. Wishes are
  // compared as JSON text, so the order of a theme's fields counts. Only the latest attempt is
  // remembered: if A fails, then B, another A gets a new key. Creation wishes have three elements
  // and import wishes two, so they can't be mistaken for each other.
  async function once<Answer>(wished: readonly unknown[], make: (requestKey: string) => Promise<Answer>) {
    const wish = JSON.stringify(wished)
    const key = failed.wish === wish ? failed.key : crypto.randomUUID()
    // Stored before waiting, because a failure throws past the reset below and must leave the key
    // behind.
    failed = { wish, key }
    const answer = await make(key)
    failed = { wish: '', key: '' }
    return answer
  }

  return {
    themes: computed(() => read.data ?? []),
    status: computed(() => read.status),
    // Once loaded, the list is not fetched again; after a failure another call tries anew.
    load: async () => read.status === 'ok' || read.load(),
    create: async (userId: string, name: string, theme: ThemeLooks) =>
      keep(
        await logged(
          once([userId, name, theme], (requestKey) =>
            ask(
              'POST /api/users/:userId/profile/saved-themes',
              { userId, body: { name, theme } },
              { requestKey, needs: SAVED_THEME },
            ),
          ),
          'Error saving theme:',
        ),
      ),
    update: async (userId: string, themeId: string, { name, theme }: Pick<SavedTheme, 'name' | 'theme'>) =>
      keep(
        await logged(
          ask(
            'PATCH /api/users/:userId/profile/saved-themes/:themeId',
            { userId, themeId, body: { name, theme } },
            { needs: SAVED_THEME },
          ),
          'Error updating theme:',
        ),
      ),
    async remove(userId: string, themeId: string) {
      const isDeleted = await isGone(
        () => ask('DELETE /api/users/:userId/profile/saved-themes/:themeId', { userId, themeId }),
        'Error deleting theme:',
      )
      // The theme leaves the list only after a confirmed deletion, so one that may still exist
      // stays visible.
      if (isDeleted) change((themes) => themes.filter(({ savedProfileThemeId }) => savedProfileThemeId !== themeId))
      return isDeleted
    },
    async importYaml(userId: string, yaml: string) {
      // The wish is the raw text, so even a changed space in the YAML makes it a new import with a
      // new key.
      const { theme } = await logged(
        once([userId, yaml], (requestKey) =>
          ask(
            'POST /api/users/:userId/profile/saved-themes/import',
            { userId, body: { yaml } },
            { requestKey, needs: { theme: SAVED_THEME } },
          ),
        ),
        'Error importing theme:',
      )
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
    // Without a signed-in player or a theme to copy, nothing happens and no toast appears.
    if (!currentUser || !profileTheme) return
    const name = t('pages.profile.editor.design.adoptedName', { name: displayName })
    try {
      await saved.create(currentUser.userId, name, copyableTheme(profileTheme))
      toast.showSuccess(t('pages.profile.editor.design.adopted'))
    } catch {
      // The error ends here, so callers can't tell a failed copy from a successful one by the
      // promise.
      toast.showError(t('pages.profile.editor.design.adoptError'))
    }
  }
}
