import type { Store } from '../data/store.ts'
import { sampleAccounts } from '../people/samples.ts'

/** An account at the sign-in provider. It may exist before its player does. */
export interface Account {
  accountId: string
  /** Missing if the provider doesn't tell it. */
  email?: string | undefined
}

export const openAccounts = (store: Store) =>
  store.table<Account>('accounts', ({ accountId }) => accountId, sampleAccounts)
