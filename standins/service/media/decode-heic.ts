/**
 * Runs as a program of its own, because it takes seconds for a large photo: writes the picture of a HEIC file as PAM,
 * which ffmpeg can read. Fails if the picture has more pixels than allowed.
 */
import { readFile, writeFile } from 'node:fs/promises'
import decode from 'heic-decode'

const [input = '', output = '', mostPixels] = process.argv.slice(2)
const [photo] = await decode.all({ buffer: await readFile(input) })
if (!photo || photo.width * photo.height > Number(mostPixels)) throw new Error('There is no picture to show')
const { data } = await photo.decode()
const header = `P7\nWIDTH ${photo.width}\nHEIGHT ${photo.height}\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n`
await writeFile(output, [Buffer.from(header), data])
