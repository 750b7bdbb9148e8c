import { readFile, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { SOUND_PLAY_MAX_SEC } from '../../../shared/style-packs/planning.ts'
import { makeFolder } from '../data/table.ts'
import { Refusal } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'

const MAX_BYTES = 10 * 2 ** 20
/** Encoders add a little silence, so a sound may be this much longer. */
const LENGTH_SLACK_SEC = 0.05
/** Of processor time. */
const MOST_SECONDS = 60

/** Converts the sound into a format that every program can play. */
export async function keepSound(upload: File, file: string, { files, tool }: { files: Files; tool: MediaTool }) {
  if (upload.size > MAX_BYTES) throw new Refusal(413, 'TOO_LARGE', 'The file is too large')
  const path = files.pathOf(file)
  const source = `${path}.upload`
  makeFolder(dirname(path))
  await writeFile(source, Buffer.from(await upload.arrayBuffer()))
  try {
    const encoding = '-map_metadata -1 -map_chapters -1 -c:a aac -b:a 160k -movflags +faststart'.split(' ')
    const output = ['-vn', '-t', String(SOUND_PLAY_MAX_SEC + 1), ...encoding, path]
    await tool.run(['-i', source, ...output], { seconds: MOST_SECONDS }).catch(() => {
      throw new Refusal(415, 'UNSUPPORTED', 'This is not a sound that can be played')
    })
    const bytes = await readFile(path)
    const seconds = lengthOf(bytes)
    if (seconds > SOUND_PLAY_MAX_SEC + LENGTH_SLACK_SEC)
      throw new Refusal(422, 'TOO_LONG', `A sound lasts ${SOUND_PLAY_MAX_SEC} seconds at most`)
    return { sizeBytes: bytes.length, durationMs: Math.round(seconds * 1000) }
  } catch (error) {
    await files.remove(file)
    throw error
  } finally {
    await rm(source, { force: true })
  }
}

/** The length in seconds, from the header of an MP4 file. */
function lengthOf(film: Buffer): number {
  const header = film.indexOf('mvhd')
  return film.readUInt32BE(header + 20) / film.readUInt32BE(header + 16)
}
