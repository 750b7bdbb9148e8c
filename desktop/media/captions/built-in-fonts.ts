import { existsSync } from 'node:fs'
import { mkdir, readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { replaceFile } from '../../files/replace-file.ts'
import { fontFromWoff } from './woff.ts'

/** A face that every caption can use. */
export interface CaptionFont {
  family: string
  weight: 400 | 500 | 600 | 700
  file: string
}

const WEIGHT_NAMES = { 400: 'Regular', 500: 'Medium', 600: 'SemiBold', 700: 'Bold' } as const
const WEIGHTS = [400, 500, 600, 700] as const

/** What a face is called in the folder, and where it comes from when it is missing there. */
type Face = Omit<CaptionFont, 'file'> & { fileName: string; source: string }

const ofPackage = (family: string, weights: readonly CaptionFont['weight'][] = WEIGHTS): Face[] =>
  weights.map((weight) => {
    const name = WEIGHT_NAMES[weight]
    const source = `@expo-google-fonts/${family.toLowerCase()}/${weight}${name}/${family}_${weight}${name}.ttf`
    return { family, weight, fileName: `${family}-${name}.ttf`, source }
  })

const faces: readonly Face[] = [
  ...WEIGHTS.map((weight) => ({
    family: 'Uncut Sans',
    weight,
    fileName: `UncutSans-${weight === 600 ? 'Semibold' : WEIGHT_NAMES[weight]}.otf`,
    source: `@fontsource/uncut-sans/files/uncut-sans-latin-${weight}-normal.woff`,
  })),
  ...ofPackage('Inter'),
  ...ofPackage('Poppins'),
  ...ofPackage('Montserrat'),
  ...ofPackage('Roboto', [400, 500, 700]),
]

/** Two films that are drawn at once need the same files. */
const installing = createSharedTasks<void>()

async function install(source: string, file: string) {
  const bytes = await readFile(createRequire(import.meta.url).resolve(source))
  await replaceFile(file, source.endsWith('.woff') ? fontFromWoff(bytes) : bytes)
}

/**
 * The built-in fonts, as files in one folder: the media tool wants them so. A packaged program brings the folder along;
 * elsewhere it is filled once. A face that cannot be had is left out.
 */
export async function builtInFonts(folder: string): Promise<CaptionFont[]> {
  await mkdir(folder, { recursive: true }).catch(() => {}) // it may be there and not ours to change
  const installed = await Promise.all(
    faces.map(async ({ family, weight, fileName, source }) => {
      const file = join(folder, fileName)
      try {
        if (!existsSync(file)) await installing.share(file, () => install(source, file))
        return [{ family, weight, file }]
      } catch (error) {
        console.warn(`[captions] the font ${fileName} is missing`, error)
        return []
      }
    }),
  )
  return installed.flat()
}
