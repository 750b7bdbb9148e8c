import { readFilm } from '../../media/clips/film-bytes.ts'
import { findMovie } from '../../media/clips/mp4-boxes.ts'

/** Times count from the start of what is played. */
export interface VideoTrackIndex {
  /** Seconds at which a copy can begin, in order; at least one. */
  keyframes: readonly number[]
  endSec: number
  /**
   * Up to which time a copy must read to end near a time: pictures aren't stored in the order in which they are shown.
   */
  readUntil(endSec: number): number
}

const MAX_INDEX_BYTES = 64 * 1024 * 1024
/** Twelve hours at 120 frames a second. */
const MAX_SAMPLES = 12 * 3600 * 120
/** Side by side; a recording has one for each of its streams, and a dozen for what is in them. */
const MAX_BOXES = 200
const ROUNDING_SEC = 0.000001

/** Where an MP4 can be cut without encoding it again. Nothing for all other files, and for those that are damaged. */
export const readVideoTrackIndex = (path: string): Promise<VideoTrackIndex | undefined> =>
  readFilm(path, async (film) => {
    const movie = await findMovie(film)
    const length = movie ? movie.end - movie.contentStart : 0
    if (!movie || length === 0 || length > MAX_INDEX_BYTES) return undefined
    const content = await film.at(movie.contentStart, length)
    return content.length === length ? parseVideoKeyframes(content) : undefined
  })

function boxesIn(content: Buffer) {
  const boxes: { type: string; content: Buffer }[] = []
  for (let start = 0; content.length - start >= 8 && boxes.length < MAX_BOXES;) {
    const isLong = content.readUInt32BE(start) === 1
    const headerBytes = isLong ? 16 : 8
    const size = isLong ? Number(content.readBigUInt64BE(start + 8)) : content.readUInt32BE(start)
    const end = size === 0 ? content.length : start + size
    if (end < start + headerBytes || end > content.length) break // damaged from here on
    const type = content.toString('latin1', start + 4, start + 8)
    boxes.push({ type, content: content.subarray(start + headerBytes, end) })
    start = end
  }
  return boxes
}

function findBox(content: Buffer | undefined, ...path: readonly string[]): Buffer | undefined {
  let found = content
  for (const type of path) found = found && boxesIn(found).find((box) => box.type === type)?.content
  return found
}

const ticksPerSec = (header: Buffer) => header.readUInt32BE(header[0] === 1 ? 20 : 12)
const isPicture = (track: Buffer) => findBox(track, 'mdia', 'hdlr')?.toString('latin1', 8, 12) === 'vide'

/** Reads the pairs of a table; where there are fewer than it says, this throws. */
function forEachPair(table: Buffer | undefined, visit: (count: number, value: number) => void) {
  if (!table) return
  const rows = table.readUInt32BE(4)
  for (let row = 0; row < rows; row++) visit(table.readUInt32BE(8 + row * 8), table.readInt32BE(12 + row * 8))
}

/** In ticks, and in the order in which the pictures are stored. */
interface PictureTimes {
  shown: Float64Array
  shownEnd: number
  stored: Float64Array
}

function pictureTimes(tables: Buffer | undefined): PictureTimes {
  const lengths = findBox(tables, 'stts')
  let count = 0
  forEachPair(lengths, (run) => (count += run))
  if (count > MAX_SAMPLES) throw new RangeError('no recording has so many pictures')

  const stored = new Float64Array(count)
  let storedEnd = 0
  let sample = 0
  forEachPair(lengths, (run, ticks) => {
    for (let left = run; left > 0; left--, storedEnd += ticks) stored[sample++] = storedEnd
  })
  const shown = stored.slice()
  sample = 0
  forEachPair(findBox(tables, 'ctts'), (run, delay) => {
    for (let left = run; left > 0 && sample < count; left--, sample++) shown[sample] = (shown[sample] ?? 0) + delay
  })
  // The track is shown later than it is stored, because some pictures need later ones.
  const shownEnd = storedEnd + shown.reduce((first, time) => Math.min(first, time), Infinity)
  return { shown, shownEnd, stored }
}

/** The nearest end at which a copy contains all pictures up to its last one. */
function storedEndNear({ shown, shownEnd, stored }: PictureTimes, wanted: number) {
  const latest = shown.slice()
  for (let place = 1; place < latest.length; place++)
    latest[place] = Math.max(latest[place] ?? 0, latest[place - 1] ?? 0)
  let nearest = shownEnd
  let end = shownEnd
  let next = Infinity
  for (let place = shown.length - 1; place > 0; place--) {
    next = Math.min(next, shown[place] ?? Infinity)
    const isWhole = (latest[place - 1] ?? 0) < next
    if (!isWhole || Math.abs(next - wanted) > Math.abs(nearest - wanted)) continue
    nearest = next
    end = ((stored[place - 1] ?? 0) + (stored[place] ?? 0)) / 2
  }
  return end
}

/** What comes before the first picture, and what is skipped of the track. Nothing when it is put together from parts. */
function readEditList(list: Buffer | undefined, perSec: number) {
  if (!list) return { leadSec: 0, mediaStart: 0 }
  let leadSec = 0
  let mediaStart: number | undefined
  const isLong = list[0] === 1
  const rows = list.readUInt32BE(4)
  for (let row = 0; row < rows; row++) {
    if (mediaStart !== undefined) return undefined
    const at = 8 + row * (isLong ? 20 : 12)
    const start = isLong ? Number(list.readBigInt64BE(at + 8)) : list.readInt32BE(at + 4)
    if (start === -1) leadSec += (isLong ? Number(list.readBigUInt64BE(at)) : list.readUInt32BE(at)) / perSec
    else mediaStart = start
  }
  return { leadSec, mediaStart: mediaStart ?? 0 }
}

function parseVideoKeyframes(movie: Buffer): VideoTrackIndex | undefined {
  const movieHeader = findBox(movie, 'mvhd')
  const track = boxesIn(movie).find(({ type, content }) => type === 'trak' && isPicture(content))?.content
  const header = findBox(track, 'mdia', 'mdhd')
  const edit = movieHeader && readEditList(findBox(track, 'edts', 'elst'), ticksPerSec(movieHeader))
  if (!header || !edit) return undefined

  const tables = findBox(track, 'mdia', 'minf', 'stbl')
  const times = pictureTimes(tables)
  const { shown, shownEnd } = times
  // If the skipped part ends within a picture, players begin with the next one.
  const first = shown.reduce((least, time) => (time < edit.mediaStart ? least : Math.min(least, time)), Infinity)
  const perSec = ticksPerSec(header)
  const secondOf = (ticks: number) => edit.leadSec + (ticks - first) / perSec
  const marked = findBox(tables, 'stss')
  const marks = marked ? Math.min(marked.readUInt32BE(4), shown.length) : 0
  const starts = marked
    ? Array.from({ length: marks }, (_, row) => shown[marked.readUInt32BE(8 + row * 4) - 1])
    : [...shown] // every picture stands for itself
  const keyframes = starts
    .flatMap((ticks) => (ticks === undefined ? [] : [secondOf(ticks)]))
    .filter((sec) => sec >= -ROUNDING_SEC)
    .map((sec) => Math.max(0, sec))
    .toSorted((a, b) => a - b)
  if (keyframes.length === 0) return undefined
  return {
    keyframes,
    endSec: secondOf(shownEnd),
    readUntil(endSec) {
      const end = storedEndNear(times, first + (endSec - edit.leadSec) * perSec)
      return edit.leadSec + (end - edit.mediaStart) / perSec
    },
  }
}
