import type { Store } from '../data/store.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { Signup, SignupCode } from './records.ts'
import { sampleSignupCodes, sampleSignups } from './samples.ts'

export type SignupCodes = ReturnType<typeof createSignupCodes>

interface Referral {
  code?: string | undefined
  /** Whose profile brought the newcomer here. */
  profile?: string | undefined
}

/** The client names who brought a newcomer right after the sign-up; players who have been here longer don't count. */
const NEWCOMER_MS = 24 * 3_600_000

/** The codes that players hand out, and who came by them. */
export function createSignupCodes({ store, people, now }: { store: Store; people: People; now: () => number }) {
  const codes = store.table<SignupCode>('signup-codes', ({ code }) => code, sampleSignupCodes)
  const signups = store.table<Signup>('signups', ({ userId }) => userId, sampleSignups)

  const codeOf = (userId: string | undefined) => codes.find((each) => each.userId === (userId ?? ''))?.code

  function find({ code, profile }: Referral) {
    const byCode = codes.get(code?.trim().toUpperCase() ?? '')
    const found = byCode ?? codes.get((profile && codeOf(people.idNamed(profile))) ?? '')
    return found && { ...found, holder: people.card(found.userId ?? undefined) }
  }

  return {
    codeOf,
    find,
    /** Each newcomer counts once, and nobody for themselves. */
    attribute({ userId, createdAt }: Player, referral: Referral) {
      const code = find(referral)
      const isNewcomer = now() - Date.parse(createdAt) < NEWCOMER_MS && !signups.get(userId)
      if (code && isNewcomer && code.userId !== userId)
        signups.put({ userId, code: code.code, at: new Date(now()).toISOString() })
    },
    countOf: (code: string, since = 0) =>
      signups.filter((signup) => signup.code === code && Date.parse(signup.at) >= since).length,
    /** Whom they have brought here still counts for others. */
    forget(player: Player) {
      codes.remove(({ userId }) => userId === player.userId)
    },
  }
}
