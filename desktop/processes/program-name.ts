/** The name of a program's file in the form in which two are compared; undefined for an empty one. */
export const plainProgramName = (name: string | undefined) => name?.trim().toLowerCase() || undefined

/** Whether two programs are named alike; two missing names are not. */
export const isSameProgram = (one: string | undefined, other: string | undefined) =>
  plainProgramName(one) !== undefined && plainProgramName(one) === plainProgramName(other)
