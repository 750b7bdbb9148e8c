const ENDINGS = ['pdf', 'doc', 'docx']
export const RESUME_TYPES = ENDINGS.map((ending) => `.${ending}`).join(',')
const MOST_BYTES = 5 * 1024 * 1024

/** Why a file can't be sent as a resume; undefined for a valid one. */
export function resumeProblem({ name, size }: Pick<File, 'name' | 'size'>): 'invalidType' | 'tooLarge' | undefined {
  const ending = name.split('.').at(-1)?.toLowerCase() ?? ''
  if (!name.includes('.') || !ENDINGS.includes(ending)) return 'invalidType'
  return size > MOST_BYTES ? 'tooLarge' : undefined
}
