/** A question before an action that can't be undone. */
export interface Question {
  readonly title: string
  readonly message: string
  /** The label of the button. */
  readonly verb: string
  readonly severity?: 'warn' | 'error'
  /** Carries out the action. Returns whether it has succeeded. */
  deed(): Promise<boolean>
}
