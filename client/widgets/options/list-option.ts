import type { SelectOption } from '../KestovaSelect.vue'

export type OptionValue = string | number

export interface ListOption<Value extends OptionValue = OptionValue> extends SelectOption<Value> {
  /** The name of the group. Options of one group must follow each other. */
  readonly group?: string | undefined
  /** Visible, but can't be chosen. */
  readonly disabled?: boolean
}

/** The value of a control with options: one option, none yet, or a list. */
export type Choice<Value extends OptionValue> = Value | null | readonly Value[]

export const isAmong = <Value extends OptionValue>(choice: Choice<Value>, value: Value) =>
  Array.isArray(choice) ? choice.includes(value) : choice === value

/** The value after an option was pressed: in a list it is added or removed, otherwise it replaces the value. */
export function withPressed<Value extends OptionValue, Chosen extends Choice<Value>>(choice: Chosen, value: Value) {
  let next: Choice<Value> = value
  if (Array.isArray(choice)) {
    next = choice.includes(value) ? choice.filter((each) => each !== value) : [...choice, value]
  }
  return next as Chosen
}
