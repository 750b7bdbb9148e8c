export * from './birth-date.ts'
export * from '../../../shared/display-name.ts'
export * from './links.ts'

const ERROR_KINDS = [
  'whitespace',
  'tooShort',
  'tooLong',
  'reserved',
  'profanity',
  'taken',
  'invalid',
  'future',
  'tooOld',
  'underage',
] as const
type ValidationErrorKind = (typeof ERROR_KINDS)[number]

/** Whether a check's result is a mistake, and not just a field that isn't filled in yet. */
export const isValidationErrorKind = (kind: string): kind is ValidationErrorKind =>
  ERROR_KINDS.some((each) => each === kind)
