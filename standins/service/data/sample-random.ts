/** A number, or one of several choices, that looks random but is always the same for the same seed. For samples. */
export function chance(...seed: readonly (string | number)[]): number {
  let hash = 2_166_136_261
  for (const letter of seed.join(' ')) hash = Math.imul(hash ^ (letter.codePointAt(0) ?? 0), 16_777_619)
  hash = Math.imul(hash ^ (hash >>> 15), 2_246_822_507)
  return ((hash ^ (hash >>> 13)) >>> 0) / 2 ** 32
}

export function pick<Item>(items: readonly Item[], ...seed: readonly (string | number)[]): Item {
  const item = items[Math.floor(chance(...seed) * items.length)]
  if (item === undefined) throw new Error('There is nothing to choose from')
  return item
}

const STRIDES = [7, 11, 13, 17, 19, 23]

/** Some of the items, chosen by the seed: goes round the list in equal steps that reach each item only once. */
export function pickSome<Item>(items: readonly Item[], count: number, ...seed: readonly string[]): Item[] {
  const fitting = STRIDES.filter((stride) => items.length % stride !== 0)
  const stride = pick(fitting, 'stride', ...seed)
  const start = Math.floor(chance('start', ...seed) * items.length)
  return Array.from({ length: Math.min(count, items.length) }, (_, index) => (start + index * stride) % items.length)
    .map((place) => items[place])
    .filter((item) => item !== undefined)
}
