// One file a glyph: importing the package as a whole would load all six thousand in development.
declare module '@tabler/icons-vue/dist/esm/icons/*.mjs' {
  import type { Icon } from '@tabler/icons-vue'
  const glyph: Icon
  export default glyph
}
