import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import tailwind from '@tailwindcss/vite'
import { defineConfig } from 'vite'

const root = join(import.meta.dirname, 'desktop/pages')

/** The host's own small windows: one page for each HTML file of their folder. */
export default defineConfig({
  root,
  base: '/pages/',
  plugins: [tailwind()],
  build: {
    outDir: join(import.meta.dirname, 'dist/client/pages'),
    emptyOutDir: true,
    target: 'es2023',
    rolldownOptions: {
      input: readdirSync(root)
        .filter((name) => name.endsWith('.html'))
        .map((name) => join(root, name)),
    },
  },
})
