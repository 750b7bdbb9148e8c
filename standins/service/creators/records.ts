export interface SignupCode {
  code: string
  /** Nobody's, where we hand out a code ourselves. */
  userId: string | null
}

/** Who came by which code. */
export interface Signup {
  userId: string
  code: string
  at: string
}
