/** What is asked before something that cannot be undone. */
export interface Question {
  readonly title: string
  readonly message: string
  /** What the button says. */
  readonly verb: string
  readonly severity?: 'warn' | 'error'
  /** Answers whether it is done. */
  deed(): Promise<boolean>
}
