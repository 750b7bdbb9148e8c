import { computed, type Ref } from 'vue'
import {
  type AccountSettings,
  type AccountWithSettings,
  accountsApi,
} from '../../../../domain/profiles/accounts-api.ts'
import { useProfileViewStore } from '../../profile-view.ts'
import { useLayoutDraft } from '../layout/layout-draft.ts'
import { useAccountDraft } from './account-drafts.ts'

type Writable<Value> = { -readonly [Name in keyof Value]: Value[Name] }
type Settings<Account extends AccountWithSettings> = Writable<Omit<AccountSettings[Account], 'showProfile'>>

/**
 * The settings of one account, bound to its form. They are sent together with whether the account's box shows, so that
 * neither undoes the other.
 */
export function useAccountForm<Account extends AccountWithSettings, Draft extends object = Settings<Account>>(
  account: Account,
  {
    load,
    toSettings = (draft) => draft as unknown as Settings<Account>,
    afterSave,
    onFailure,
  }: {
    load: (userId: string) => Promise<Draft>
    /** What the service is sent; it may refuse before anything is. */
    toSettings?: (draft: Draft) => Settings<Account>
    afterSave?: (draft: Draft) => Promise<unknown>
    /** Where the service's refusal has words of its own. */
    onFailure?: (error: unknown) => unknown
  },
) {
  const store = useProfileViewStore()
  const layout = useLayoutDraft()
  const userId = store.viewedUser?.userId ?? ''
  const { draft, read } = useAccountDraft<Draft>(
    account,
    () => load(userId),
    async (value) => {
      const settings = { ...toSettings(value), showProfile: layout.isVisible(account) } as AccountSettings[Account]
      try {
        await accountsApi.updateSettings(userId, account, settings)
      } catch (error) {
        onFailure?.(error)
        throw error
      }
      await afterSave?.(value)
    },
  )
  return { draft: draft as Ref<Draft | undefined>, read, userId }
}

/** One switch of a form. */
export const flagOf = <Draft extends object>(draft: Ref<Draft | undefined>, name: keyof Draft) =>
  computed({
    get: () => Boolean(draft.value?.[name]),
    set: (isOn) => {
      if (draft.value) draft.value[name] = isOn as Draft[keyof Draft]
    },
  })

/** Takes an entry into a list, or out of it. */
export const toggled = <Item>(list: readonly Item[], item: Item) =>
  list.includes(item) ? list.filter((each) => each !== item) : [...list, item]
