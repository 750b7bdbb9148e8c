import { shallowRef } from 'vue'

type IconLibrary = typeof import('../../../shared/style-packs/icons.js')

const library = shallowRef<IconLibrary>()
let loading: Promise<void> | undefined

async function load() {
  try {
    library.value = await import('../../../shared/style-packs/icons.js')
  } catch (error) {
    console.warn('[icons] the icon library did not load', error)
    loading = undefined // the next icon tries again
  }
}

/** All icons that players can choose from. Empty until the first one asked for has fetched them. */
export function useIconLibrary() {
  loading ??= load()
  return library
}
