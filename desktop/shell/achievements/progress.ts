import { z } from 'zod'
import { add, deeds, isSame, noDeeds } from './deeds.ts'

const accountDeeds = deeds.extend({
  /** What the service has last accepted. */
  reported: deeds.optional().catch(undefined),
  /** Holds earlier work that was credited and not reported yet. */
  backfill: z.boolean().optional().catch(undefined),
})
export type AccountDeeds = z.infer<typeof accountDeeds>

const progress = z.object({
  deviceId: z.string().catch(() => crypto.randomUUID()),
  accounts: z.record(z.string(), accountDeeds.catch({ ...noDeeds })).catch({}),
  /** Done while nobody was signed in. */
  unattributed: deeds.catch(noDeeds),
  /** The work that was there before has been credited to an account. */
  creditClaimed: z.boolean().catch(false),
})
export type Progress = z.infer<typeof progress>

export const newProgress = (): Progress => progress.parse({})
export const parseProgress = (stored: unknown): Progress => progress.safeParse(stored).data ?? newProgress()

export const accountIn = ({ accounts }: Progress, key: string): AccountDeeds => accounts[key] ?? noDeeds

export const withAccount = (now: Progress, key: string, account: AccountDeeds): Progress => ({
  ...now,
  accounts: { ...now.accounts, [key]: account },
})

/** Work that was done signed out goes to the account that is there now. */
export function adopt(now: Progress, key: string): Progress {
  if (isSame(now.unattributed, noDeeds)) return now
  const account = accountIn(now, key)
  return { ...withAccount(now, key, { ...account, ...add(account, now.unattributed) }), unattributed: noDeeds }
}
