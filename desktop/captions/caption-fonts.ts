/*
 * Offers built-in and uploaded fonts side by side, as bytes for the pages and as a file path for
 * whoever draws captions. The built-in ones are set up on first need, and that one promise serves
 * every later call. The uploaded ones are asked for anew each time.
 */
import { readFile } from 'node:fs/promises'
import type { captions, CaptionFontFace } from '../../shared/bridge/captions.ts'
import type { Handlers } from '../../shared/bridge/define.ts'
import { builtInFonts } from '../media/captions/built-in-fonts.ts'
import type { UserFonts } from './user-fonts.ts'

/** The fonts in which captions can be written: those of the program and those that the player has uploaded. */
export interface CaptionFonts {
  readonly handlers: Pick<Handlers<typeof captions>, 'getFontFaces' | 'listFonts' | 'addFont' | 'removeFont'>
  /** The face that is drawn for a weight; nothing for an unknown font. */
  faceOf(family: string, weight: number): Promise<(Omit<CaptionFontFace, 'data'> & { file: string }) | undefined>
}

const USUAL_NAME = 'font.ttf'
/** Players upload one file a font. */
const OWN_WEIGHT = 400

/**
 * Answers a list of one or none, so that flattening the results drops an unreadable font and keeps
 * the others.
 */
async function readFace({ file, ...face }: Omit<CaptionFontFace, 'data'> & { file: string }) {
  try {
    return [{ ...face, data: await readFile(file) }]
  } catch (error) {
    console.warn('[fonts] a font could not be read', error)
    return []
  }
}

export function createCaptionFonts({ folder, userFonts }: { folder: string; userFonts: UserFonts }): CaptionFonts {
  let installing: ReturnType<typeof builtInFonts> | undefined
  const builtIn = () => (installing ??= builtInFonts(folder))

  return {
    handlers: {
      async getFontFaces() {
        const own = (await userFonts.sync()).map(({ id, familyName, file }) => ({
          family: familyName,
          weight: OWN_WEIGHT,
          file,
          userFontId: id,
        }))
        return (await Promise.all([...(await builtIn()), ...own].map(readFace))).flat()
      },
      listFonts: async () =>
        (await userFonts.sync()).map(({ id, familyName, originalFilename, sizeBytes }) => ({
          id,
          familyName,
          originalFilename,
          sizeBytes,
        })),
      // Anything that is not bytes goes on as an empty array, and only a literal true counts as a
      // licence.
      addFont: (font) =>
        userFonts.add({
          bytes: font?.bytes instanceof Uint8Array ? font.bytes : new Uint8Array(),
          fileName: font?.filename || USUAL_NAME,
          licensed: font?.licensed === true,
        }),
      removeFont: (id) => userFonts.remove(String(id)),
    },
    async faceOf(family, weight) {
      // An uploaded font comes before a built-in one of the same name, and its one face serves
      // whatever weight is asked for.
      const own = userFonts.list().find(({ familyName }) => familyName === family)
      if (own) return { family, weight: OWN_WEIGHT, file: own.file }
      const faces = (await builtIn()).filter((face) => face.family === family)
      // The first face that is heavy enough, otherwise the last. With faces of 400 and 700 in that
      // order, 500 and 900 both give 700.
      return faces.find((face) => face.weight >= weight) ?? faces.at(-1)
    },
  }
}
