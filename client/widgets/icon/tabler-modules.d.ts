// Imports each icon from its own file. In development, importing the package as a whole would load all six thousand.
declare module '@tabler/icons-vue/dist/esm/icons/*.mjs' {
  import type { Icon } from '@tabler/icons-vue'
  const glyph: Icon
  export default glyph
}

// Made by the build: the icons that players can choose from, by their first letter.
declare module 'virtual:icon-shelves' {
  const shelves: Readonly<
    Record<string, () => Promise<{ readonly default: Readonly<Record<string, readonly string[]>> }>>
  >
  export default shelves
}
