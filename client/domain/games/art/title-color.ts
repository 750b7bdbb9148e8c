const HASH_START = 5381

/** A colour that stays with a game's title. */
export function titleColor(title: string): string {
  const name = title || 'Unknown'
  let hash = HASH_START
  for (let at = 0; at < name.length; at += 1) hash = Math.imul(hash, 33) ^ name.charCodeAt(at)
  return `hsl(${Math.abs(hash) % 360} 70% 62%)`
}
