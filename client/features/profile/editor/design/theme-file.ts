/*
 * Exports a theme as a YAML file, leaving out its unset fields, and loads the YAML library only
 * when needed.
 */
import { saveFile } from '../../../../core/save-file.ts'
import type { ProfileTheme } from '../../../../domain/profiles/theme/theme.ts'

const fileNameOf = (name: string) => {
  // `My Theme!` becomes `my-theme-`, then `my-theme`. A name without Latin letters or digits ends
  // up empty and gets the default.
  const words = name
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
  return `${words || 'kestova-theme'}.yml`
}

/** Saves a theme as a file that others can import. */
export async function exportTheme(name: string, theme: ProfileTheme) {
  const { stringify } = await import('yaml')
  const said = Object.entries(theme).filter(([, value]) => value !== null && value !== undefined && value !== '')
  const text = stringify({ name, theme: Object.fromEntries(said) })
  saveFile(new Blob([text], { type: 'text/yaml' }), fileNameOf(name))
}
