const NAME_MAX = 64

/** What is wrong with a template's name: the name of its text under `toast`. */
export function packNameProblem(name: string): 'nameRequired' | 'nameTooLong' | undefined {
  const { length } = name.trim()
  if (length === 0) return 'nameRequired'
  return length > NAME_MAX ? 'nameTooLong' : undefined
}
