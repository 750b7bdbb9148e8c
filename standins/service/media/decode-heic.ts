/**
 * Runs as a program of its own, because it takes seconds for a large photo: writes the picture of a HEIC file as PAM,
 * which ffmpeg can read. Fails if the picture has more pixels than allowed.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { constants, setPriority } from 'node:os'
import libheif from 'libheif-js/wasm-bundle.js'

setPriority(constants.priority.PRIORITY_BELOW_NORMAL)
const [input = '', output = '', mostPixels] = process.argv.slice(2)
const decoder = new libheif.HeifDecoder()
const photo = decoder.decode(await readFile(input)).find((each) => each.is_primary())
if (!photo) throw new Error('There is no picture to show')
// A small photo can be cut out of a huge one, so this also limits the pictures that it is made from.
libheif.heif_context_set_maximum_image_size_limit(decoder.decoder.$$.ptr, Math.floor(Math.sqrt(Number(mostPixels))))
const [width, height] = [photo.get_width(), photo.get_height()]
const pixels = { data: new Uint8Array(width * height * 4), width, height }
const isDrawn = await new Promise((resolve) => photo.display(pixels, resolve))
if (!isDrawn) throw new Error('The picture is damaged or too large')
const header = `P7\nWIDTH ${width}\nHEIGHT ${height}\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n`
await writeFile(output, [Buffer.from(header), pixels.data])
