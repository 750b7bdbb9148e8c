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
 * Connects the settings of one account with its form. They are sent together with the visibility of the account's box,
 * so that neither overwrites the other.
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
    /** Turns the draft into the settings to send. Throws if they are invalid, before anything is sent. */
    toSettings?: (draft: Draft) => Settings<Account>
    afterSave?: (draft: Draft) => Promise<unknown>
    /** Handles a refusal that has its own error text. */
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

/** A boolean of the draft, for a switch. */
export const flagOf = <Draft extends object>(draft: Ref<Draft | undefined>, name: keyof Draft) =>
  computed({
    get: () => Boolean(draft.value?.[name]),
    set: (isOn) => {
      if (draft.value) draft.value[name] = isOn as Draft[keyof Draft]
    },
  })

/** Adds an entry to a list, or removes it if it is there. */
export const toggled = <Item>(list: readonly Item[], item: Item) =>
  list.includes(item) ? list.filter((each) => each !== item) : [...list, item]
