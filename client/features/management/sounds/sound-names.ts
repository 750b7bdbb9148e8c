const MAX_SLUG = 64
export const MAX_SOUND_NAME = 80

export const isSoundSlug = (slug: string) => slug.length <= MAX_SLUG && /^[a-z\d]+(?:-[a-z\d]+)*$/.test(slug)

const cut = (slug: string, length: number) => slug.slice(0, length).replace(/-+$/, '')

export const deriveSoundSlug = (name: string) =>
  cut(
    name
      .normalize('NFKD')
      .replace(/[\u0300-\u036f]/g, '')
      .toLowerCase()
      .replace(/[^a-z\d]+/g, '-')
      .replace(/^-/, ''),
    MAX_SLUG,
  )

/** The slug, with a number added if it is taken. */
export function uniqueSoundSlug(slug: string, taken: ReadonlySet<string>): string {
  let free = slug
  for (let number = 2; taken.has(free); number += 1) {
    const ending = `-${number}`
    free = cut(slug, MAX_SLUG - ending.length) + ending
  }
  return free
}

/** A file's name without its ending. */
export const soundNameOf = ({ name }: File) => name.replace(/\.[^.]*$/, '').slice(0, MAX_SOUND_NAME)
