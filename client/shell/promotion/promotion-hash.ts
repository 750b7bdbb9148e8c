/**
 * The key under which a message is stored as seen. Earlier versions have stored the same keys, so this must not change.
 */
export function promotionHash(text: string): string {
  let hash = 5381
  for (let index = 0; index < text.length; index++) hash = ((hash | 0) << 5) + hash + text.charCodeAt(index)
  return String(hash)
}
