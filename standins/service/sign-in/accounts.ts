import type { Store } from '../data/store.ts'
import { sampleAccounts } from '../people/samples.ts'

/** An account of the sign-in provider; it may exist before its player does. */
export interface Account {
  accountId: string
  /** Some keep it to themselves. */
  email?: string | undefined
}

export const openAccounts = (store: Store) =>
  store.table<Account>('accounts', ({ accountId }) => accountId, sampleAccounts)
