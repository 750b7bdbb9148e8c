const textOf = (value: unknown) =>
  value instanceof Error ? value.message : typeof value === 'string' ? value : undefined

/** An error of the recorder with all that it says about its cause. */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return textOf(error) || (error == null ? 'unknown error' : JSON.stringify(error))
  const { codeStr, internalError } = error as { codeStr?: unknown; internalError?: unknown }
  const internal = textOf(internalError)
  const text = internal && internal !== error.message ? `${error.message}: ${internal}` : error.message
  return typeof codeStr === 'string' && codeStr && !text.includes(codeStr) ? `${text} (${codeStr})` : text
}
