import type { CaptionFontFace } from '../../../shared/bridge/captions.ts'
import { userFontFamily } from '../../../shared/style-packs/drawing/fonts.ts'
import { getBridge } from '../../core/build.ts'

const ALL_WEIGHTS = '100 900'

/** Without the program, the page brings the fonts itself. */
async function facesOfHost(): Promise<readonly CaptionFontFace[]> {
  const bridge = getBridge()
  if (bridge) return bridge.captions.getFontFaces()
  await import('./web-fonts.css')
  return []
}

let loading: Promise<void> | undefined
let shown: readonly FontFace[] = []
let userFontIds: ReadonlySet<string | undefined> = new Set()

/** False for a font that was added in another window, or belongs to a player who has signed in since. */
export const isUserFontLoaded = (id: string) => userFontIds.has(id)

/** A font of the player's own also goes by its id, as styles that were made with it name it. */
function facesOf({ family, weight, data, userFontId }: CaptionFontFace): FontFace[] {
  const bytes = new Uint8Array(data)
  const named = new FontFace(family, bytes, { weight: `${weight}` })
  return userFontId ? [named, new FontFace(userFontFamily(userFontId), bytes, { weight: ALL_WEIGHTS })] : [named]
}

async function loadFace(face: FontFace): Promise<FontFace[]> {
  try {
    return [await face.load()]
  } catch {
    console.warn(`[captions] could not load the ${face.family} ${face.weight} face`)
    return []
  }
}

async function showFaces(source: () => Promise<readonly CaptionFontFace[]>) {
  const entries = await source().catch(() => [])
  const faces = (await Promise.all(entries.flatMap(facesOf).map(loadFace))).flat()
  for (const face of shown) document.fonts.delete(face)
  for (const face of faces) document.fonts.add(face)
  shown = faces
  userFontIds = new Set(entries.map(({ userFontId }) => userFontId))
}

/** Lets the page draw captions in the fonts in which they are burned into the video. Loads them once. */
export function loadCaptionFontFaces(source = facesOfHost, { refresh = false } = {}): Promise<void> {
  if (loading && !refresh) return loading
  if (!('FontFace' in globalThis)) return Promise.resolve()
  const before = loading ?? Promise.resolve()
  loading = before.then(() => showFaces(source))
  return loading
}
