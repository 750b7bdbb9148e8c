import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { Signup, SignupCode } from './records.ts'
import { sampleSignupCodes, sampleSignups } from './samples.ts'

export type SignupCodes = ReturnType<typeof createSignupCodes>
type NewCode = Omit<SignupCode, 'codeId' | 'active'>

interface Referral {
  code?: string | undefined
  /** The player whose profile the newcomer has visited. */
  profile?: string | undefined
}

const MIN_CODE = 3
const MAX_CODE = 20

/** The codes with which players invite others, and who has used them. */
export function createSignupCodes({ store, people, now }: { store: Store; people: People; now: () => number }) {
  const codes = store.table<SignupCode>('signup-codes', ({ code }) => code, sampleSignupCodes)
  const signups = store.table<Signup>('signups', ({ userId }) => userId, sampleSignups)

  const codeOf = (userId: string | undefined) =>
    codes.find((each) => each.active && each.userId === (userId ?? ''))?.code

  function find({ code, profile }: Referral) {
    const named = codes.get(code?.trim().toUpperCase() ?? '')
    const found = named?.active ? named : codes.get((profile && codeOf(people.idNamed(profile))) ?? '')
    return found && { ...found, holder: people.card(found.userId ?? undefined) }
  }

  function add(code: NewCode) {
    if (codes.get(code.code)) throw new Refusal(409, 'CODE_TAKEN', 'There is such a code already')
    return codes.put({ ...code, codeId: randomUUID(), active: true })
  }

  return {
    codeOf,
    find,
    /** Newest first. */
    all: () => codes.all().toReversed(),
    add,
    madeBy: (requestKey: string) => codes.find((code) => code.requestKey === requestKey),
    setActive(codeId: string, active: boolean) {
      const code = codes.find((each) => each.codeId === codeId)
      if (!code) throw notFound('code')
      return codes.put({ ...code, active })
    },
    /** Gives the player a code made from their name, unless they have one. */
    grant({ userId, displayName }: Player) {
      if (codes.find((code) => code.userId === userId)) return
      const plain = displayName
        .normalize('NFKD')
        .toUpperCase()
        .replaceAll(/[^A-Z0-9_-]/g, '')
      const name = plain.length < MIN_CODE ? 'CREATOR' : plain.slice(0, MAX_CODE)
      let code = name
      for (let number = 2; codes.get(code); number++) {
        code = `${name.slice(0, MAX_CODE - String(number).length)}${number}`
      }
      add({ code, name: displayName, userId })
    },
    /**
     * Credits a newcomer to the owner of a code. Each counts once, and nobody for themselves. The client reports that
     * right after the sign-up.
     */
    attribute({ userId }: Player, referral: Referral) {
      const code = find(referral)
      if (code && code.userId !== userId && people.isNewcomer(userId) && !signups.get(userId))
        signups.put({ userId, code: code.code, at: new Date(now()).toISOString() })
    },
    countOf: (code: string) => signups.filter((signup) => signup.code === code).length,
    /** The signups with any of the player's codes, including those that were turned off later. */
    countFor(userId: string, since: number, until = Infinity) {
      const own = new Set(codes.filter((code) => code.userId === userId).map(({ code }) => code))
      return signups.filter(({ code, at }) => own.has(code) && Date.parse(at) >= since && Date.parse(at) < until).length
    },
    /** Only removes the player's codes. The signups stay, as other figures need them. */
    forget(player: Player) {
      codes.remove(({ userId }) => userId === player.userId)
    },
  }
}
