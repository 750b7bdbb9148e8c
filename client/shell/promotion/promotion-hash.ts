/** Tells one message from the next in what earlier versions of the client have stored, so it must not change. */
export function promotionHash(text: string): string {
  let hash = 5381
  for (let index = 0; index < text.length; index++) hash = ((hash | 0) << 5) + hash + text.charCodeAt(index)
  return String(hash)
}
