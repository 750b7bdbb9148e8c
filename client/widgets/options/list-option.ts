import type { SelectOption } from '../KestovaSelect.vue'

export type OptionValue = string | number

export interface ListOption<Value extends OptionValue = OptionValue> extends SelectOption<Value> {
  /** Options of one group follow each other, under this name. */
  readonly group?: string | undefined
  /** Is shown, but can't be chosen. */
  readonly disabled?: boolean
}

/** What a control that offers options holds: one value or none yet, or any number of them. */
export type Choice<Value extends OptionValue> = Value | null | readonly Value[]

export const isAmong = <Value extends OptionValue>(choice: Choice<Value>, value: Value) =>
  Array.isArray(choice) ? choice.includes(value) : choice === value

/** The choice after a press on one of the options: a list gains or loses it, else it takes the other's place. */
export function withPressed<Value extends OptionValue, Chosen extends Choice<Value>>(choice: Chosen, value: Value) {
  let next: Choice<Value> = value
  if (Array.isArray(choice)) {
    next = choice.includes(value) ? choice.filter((each) => each !== value) : [...choice, value]
  }
  return next as Chosen
}
