/** Says why an operation has done nothing. */
export interface Refused<Reason extends string> {
  ok: false
  reason: Reason
}

export const refused = <Reason extends string>(reason: Reason): Refused<Reason> => ({ ok: false, reason })
