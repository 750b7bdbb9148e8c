import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { createWriteStream, openAsBlob } from 'node:fs'
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, extname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { inflate } from 'node:zlib'
import { nodeCommand } from '../../../desktop/processes/node-command.ts'
import { videoSize } from '../../../desktop/media/tool/probe-streams.ts'
import { contentTypeOf, FILM_FORMATS } from '../../../shared/content-types.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { filmWithoutTraces } from '../../../shared/pictures/film-without-traces.ts'
import {
  isAbove8K,
  MOST_PICTURE_PIXELS,
  SCREEN_8K_PIXELS,
  SCREEN_PIXELS,
  sizeWithin,
} from '../../../shared/pictures/limits.ts'
import { readPicture, type Picture } from '../../../shared/pictures/read-picture.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { Refusal } from '../http/refusal.ts'
import type { MediaTurns } from './fair-turns.ts'
import { isSample, type Files } from './files.ts'
import { LimitError, SLOWEST, wasStopped, type MediaTool } from './media-tool.ts'

/** Makes the copies of players' files that others may see: without location data, and no larger than necessary. */
export interface ShownMedia {
  picture(playerId: string, content: Uint8Array, wanted?: Partial<Wanted>): Promise<ShownPicture>
  /**
   * Returns the name of the file for others: the same one if it has no private data, otherwise that of a copy. Calls at
   * the same time share one copy, as many people may open a link at once.
   */
  copyOf(playerId: string, file: string): Promise<string>
}

interface Wanted {
  /** Larger pictures are reduced. */
  mostPixels: number
  /** Pictures of other kinds are converted. Otherwise, each keeps its own. */
  ending: Picture['ending']
}

interface ShownPicture {
  ending: Picture['ending']
  content: Uint8Array
  width: number
  height: number
}

/** Larger ones are not read, as this keeps everybody waiting. Photos with 100 million pixels are smaller. */
const MOST_PICTURE_BYTES = 50 * 2 ** 20

/** Limits all frames of an animation together, because a thousand more frames may take only a few bytes. */
const MOST_MOVING_PIXELS = 1_000_000_000

/** Far more than the colour profile of any camera, monitor or printer. */
const MOST_PROFILE_BYTES = 16 * 2 ** 20

/** No browser draws larger frames. */
const MOST_DECODED_PIXELS = 2 ** 30
/** Of processor time, for one picture. */
const MOST_SECONDS = 30
/** Of processor time, to look at all key frames of a film. A film of 2 hours takes a minute. */
const MOST_FILM_SECONDS = 120
/** By how much the copy of a short film may be larger, because of its headers. */
const COPY_SLACK_BYTES = 2 ** 20

/** The filters with which ffmpeg rotates a photo, by the orientation that the photo contains. */
const TURNS = ['', '', 'hflip', 'hflip,vflip', 'vflip', 'transpose=0', 'transpose=1', 'transpose=3', 'transpose=2']

const isHeic = (content: Uint8Array) => /^ftyp(?:heic|heix|mif1)/.test(Buffer.from(content.subarray(4, 12)).toString())

const tooLarge = () => new Refusal(413, 'TOO_LARGE', 'This is larger than anybody could see it')
const unreadable = () => new Refusal(415, 'UNSUPPORTED', 'This cannot be read')

/** To be called before a picture is read. */
export function refuseHugePicture(sizeBytes: number) {
  if (sizeBytes > MOST_PICTURE_BYTES) throw tooLarge()
}

/** A small file could otherwise fill the memory of everybody who opens it. */
async function refuseHugeProfile({ packedProfile }: Picture) {
  if (!packedProfile) return
  await promisify(inflate)(packedProfile, { maxOutputLength: MOST_PROFILE_BYTES }).catch((error: Error) => {
    if (error instanceof RangeError) throw tooLarge()
    // Programs ignore a damaged profile, and show the picture without it.
  })
}

/** What ffmpeg says when it should scale a frame to a side that no picture has. */
const TOO_LARGE_A_SIDE = 'too big'

/** What the player is told when a picture or film could not be decoded. Nothing is wrong with it if the disk was full. */
function refusalFor(error: unknown) {
  if (wasStopped(error) || /no space left/i.test(messageOf(error))) return error
  return error instanceof LimitError ? tooLarge() : unreadable()
}

export function createShownMedia({
  files,
  tool,
  turns,
}: {
  files: Files
  tool: MediaTool
  turns: MediaTurns
}): ShownMedia {
  async function redraw(found: Picture, { mostPixels, ending }: Wanted) {
    const { isMoving, turn, ...size } = found
    const { width, height } = sizeWithin(size, mostPixels)
    const folder = await mkdtemp(join(tmpdir(), 'kestova-picture-'))
    const [given, drawn] = [join(folder, `given${found.ending}`), join(folder, `drawn${ending}`)]
    try {
      await writeFile(given, found.clean()) // texts in it could unpack to GBs
      const steps = [`scale=${width}:${height}`, TURNS[turn]].filter(Boolean).join()
      const output =
        ending === '.gif' && isMoving
          ? // A separate palette for each frame, because one for all would need the whole animation in memory.
            [
              '-filter_complex',
              `${steps},split[a][b];[a]palettegen=stats_mode=single[p];[b][p]paletteuse=new=1`,
              '-frames:v',
              String(Math.ceil(MOST_MOVING_PIXELS / (size.width * size.height))),
            ]
          : ['-vf', steps, '-frames:v', '1', '-update', '1', '-q:v', '3']
      const args = ['-threads', '1', '-noautorotate', '-i', given, ...output, '-map_metadata', '-1', drawn]
      // Twice the limit, because decoders add some pixels to each side.
      await tool.run(args, { pixels: MOST_PICTURE_PIXELS * 2, seconds: MOST_SECONDS })
      const shown = readPicture(await readFile(drawn))
      if (shown) return { ending: shown.ending, content: shown.clean(), width: shown.width, height: shown.height }
    } catch (error) {
      throw refusalFor(error)
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
    throw unreadable()
  }

  /** Phones store photos in a way that no browser draws, nor ffmpeg reads. */
  async function heicAsJpeg(content: Uint8Array) {
    const [given, decoded, drawn] = [files.workPath('.heic'), files.workPath('.pam'), files.workPath('.jpg')]
    try {
      await writeFile(given, content)
      const { command, args } = nodeCommand(join(import.meta.dirname, 'decode-heic.ts'))
      const limits = { timeout: MOST_SECONDS * SLOWEST * 1000, killSignal: 'SIGKILL', signal: tool.stopping } as const
      await promisify(execFile)(command, [...args, given, decoded, String(MOST_PICTURE_PIXELS)], limits)
      const read = ['-f', 'image2', '-pattern_type', 'none', '-i', decoded] // folders may have a "%d" in their names
      await tool.run([...read, '-q:v', '2', '-update', '1', drawn], { pixels: MOST_PICTURE_PIXELS * 2 })
      return await readFile(drawn)
    } catch (error) {
      throw refusalFor(error)
    } finally {
      for (const path of [given, decoded, drawn]) await rm(path, { force: true })
    }
  }

  async function picture(playerId: string, content: Uint8Array, wanted: Partial<Wanted> = {}): Promise<ShownPicture> {
    const found = readPicture(content)
    if (!found && isHeic(content))
      return picture(playerId, await turns.pictures.take(playerId, () => heicAsJpeg(content)), wanted)
    if (!found) throw unreadable()
    const { width, height, turn } = found
    const { mostPixels = SCREEN_PIXELS, ending = found.ending } = wanted
    if (width * height > MOST_PICTURE_PIXELS) throw tooLarge()
    await refuseHugeProfile(found)
    if (width * height > mostPixels || ending !== found.ending)
      return turns.pictures.take(playerId, () => redraw(found, { mostPixels, ending }))
    const isOnItsSide = turn > 4
    return { ending, content: found.clean(), ...(isOnItsSide ? { width: height, height: width } : { width, height }) }
  }

  async function copyPicture(playerId: string, file: string) {
    const path = files.pathOf(file)
    refuseHugePicture((await stat(path)).size)
    const content = await readFile(path)
    const shown = await picture(playerId, content)
    if (Buffer.compare(content, shown.content) === 0) return file
    const copy = nameOfCopy(file, shown.ending)
    await files.save(copy, shown.content)
    return copy
  }

  async function copyFilm(file: string) {
    const path = files.pathOf(file)
    const probe = await tool.probe(path)
    const isFilm = FILM_FORMATS.some((format) => probe?.formatName.split(',').includes(format))
    const size = isFilm && probe && videoSize(probe)
    if (!size) throw unreadable()
    if (isAbove8K(size)) throw tooLarge()
    await refuseHugeFrames(path)
    const copy = nameOfCopy(file, extname(file))
    const film = await openAsBlob(path)
    const clean = await filmWithoutTraces(film)
    if (clean === film) return file
    await files.make(copy, (work) =>
      clean ? pipeline(Readable.fromWeb(clean.stream() as never), createWriteStream(work)) : remake(path, work),
    )
    return copy
  }

  /** Later frames may be larger than the first one, by whose size films are judged. */
  async function refuseHugeFrames(film: string) {
    const side = `'if(gt(iw*ih,${SCREEN_8K_PIXELS}),1e9,16)'` // ffmpeg fails at a side of 1e9
    const frames = ['-skip_frame', 'nokey', '-threads', '1', '-i', film, '-map', '0:V', '-vf', `scale=${side}:${side}`]
    try {
      await tool.run([...frames, '-f', 'null', '-'], { pixels: MOST_DECODED_PIXELS, seconds: MOST_FILM_SECONDS })
    } catch (error) {
      throw messageOf(error).includes(TOO_LARGE_A_SIDE) ? tooLarge() : refusalFor(error)
    }
  }

  /**
   * Copies only picture and sound, without the metadata. A film can name the same bytes as thousands of frames, so its
   * copy could fill the disk.
   */
  async function remake(from: string, to: string) {
    const streams = ['-map', '0:V', '-map', '0:a?', '-map_metadata', '-1', '-map_chapters', '-1', '-c', 'copy']
    const mostBytes = 2 * (await stat(from)).size + COPY_SLACK_BYTES
    await tool.run(['-i', from, ...streams, to], { bytes: mostBytes }).catch((error: unknown) => {
      throw refusalFor(error)
    })
  }

  function makeCopy(playerId: string, file: string) {
    if (contentTypeOf(file).startsWith('image/'))
      return turns.readings.take(playerId, () => copyPicture(playerId, file))
    return turns.films.take(playerId, () => copyFilm(file))
  }
  const copying = createSharedTasks<string>()

  return {
    picture,
    copyOf: async (playerId, file) => (isSample(file) ? file : copying.share(file, () => makeCopy(playerId, file))),
  }
}

const nameOfCopy = (file: string, ending: string) => `${dirname(file)}/${randomUUID()}${ending}`
