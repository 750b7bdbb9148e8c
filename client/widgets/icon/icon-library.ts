import { shallowReactive } from 'vue'
import shelves from 'virtual:icon-shelves'

/** The lines of the icons that players can choose from, as SVG paths by icon name. */
const drawings = shallowReactive(new Map<string, readonly string[]>())
const asked = new Set<string>()

async function load(letter: string) {
  asked.add(letter)
  try {
    const shelf = await shelves[letter]?.()
    for (const [name, paths] of Object.entries(shelf?.default ?? {})) drawings.set(name, paths)
  } catch (error) {
    console.warn('[icons] the icon library did not load', error)
    asked.delete(letter) // so that the next icon tries again
  }
}

/** The lines of an icon. The first use of one loads all that begin with the same letter. */
export function libraryIconPaths(name: string) {
  const letter = name.charAt('tabler-'.length)
  if (!asked.has(letter)) void load(letter)
  return drawings.get(name)
}
