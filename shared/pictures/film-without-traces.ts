/**
 * Leaves picture and sound of an MP4 or MOV film. The rest is overwritten in place: phones, cameras and drones note
 * there the place, the device, the owner and the route, also in subtitles and chapters. So nothing has to be encoded or
 * moved, however long the film is. Undefined for other kinds of film, for damaged ones, and for those in fragments.
 */
export async function filmWithoutTraces(film: Blob): Promise<Blob | undefined> {
  const changes: Change[] = []
  for (let at = 0, count = 0; at + HEADER_BYTES <= film.size; count++) {
    const box = boxAt(await read(film, at, at + LONG_HEADER_BYTES), 0, film.size - at)
    if (!box || box.type === 'moof' || count === MAX_BOXES) return undefined
    if (count === 0 && !FIRST_BOXES.has(box.type)) return undefined
    const [content, end] = [at + box.content, at + box.end]
    if (box.type === 'moov') {
      const inMovie = box.end <= MAX_MOVIE_BYTES ? cleanMovie(await read(film, at, end), at) : undefined
      if (!inMovie) return undefined
      changes.push(...inMovie)
    } else if (!FILM_BOXES.has(box.type) && !(await isBlank(film, content, end))) changes.push({ start: content, end })
    at = end
  }
  return changes.length > 0 ? replaced(film, changes) : film
}

/** From the first byte up to the one behind the last. Without new bytes, they are blanked. */
interface Change {
  readonly start: number
  readonly end: number
  readonly bytes?: Uint8Array<ArrayBuffer>
}
interface Box {
  readonly type: string
  readonly start: number
  readonly content: number
  readonly end: number
}

const HEADER_BYTES = 8
const LONG_HEADER_BYTES = 16
const MAX_BOXES = 10_000
/** Of the texts and routes that run along with a film. */
const MAX_PLACES = 100_000
const MAX_FILLING_BYTES = 2 ** 20
const BLANKS_BYTES = 2 ** 16
const MAX_MOVIE_BYTES = 64 * 2 ** 20
const FIRST_BOXES = new Set(['ftyp', 'moov', 'mdat', 'free', 'skip', 'wide', 'pnot'])
const FILM_BOXES = new Set(['ftyp', 'mdat'])
const MOVIE_BOXES = new Set(['mvhd', 'iods'])
const TRACK_BOXES = new Set(['tkhd', 'edts', 'mdia', 'tapt'])

const read = async (film: Blob, start: number, end: number) =>
  new Uint8Array(await film.slice(start, end).arrayBuffer())
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const typeAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))

function boxAt(bytes: Uint8Array, start: number, limit: number): Box | undefined {
  if (start + HEADER_BYTES > Math.min(bytes.length, limit)) return undefined
  const view = viewOf(bytes)
  const short = view.getUint32(start)
  const isLong = short === 1
  if (isLong && start + LONG_HEADER_BYTES > bytes.length) return undefined
  const size = isLong ? Number(view.getBigUint64(start + HEADER_BYTES)) : short || limit - start
  const content = start + (isLong ? LONG_HEADER_BYTES : HEADER_BYTES)
  const end = Math.min(start + size, limit)
  return end < content ? undefined : { type: typeAt(bytes, start + 4), start, content, end }
}

/** In the head of the film that `cleanMovie` reads, which makes no pause. */
let boxesRead = 0

function boxesIn(bytes: Uint8Array, { content, end }: Pick<Box, 'content' | 'end'>): Box[] {
  const boxes: Box[] = []
  for (let box = boxAt(bytes, content, end); box; box = boxAt(bytes, box.end, end)) {
    if (++boxesRead > MAX_BOXES) throw new RangeError('too many boxes')
    boxes.push(box)
  }
  return boxes
}

function boxWithin(bytes: Uint8Array, whole: Box, path: readonly string[]): Box | undefined {
  let found: Box | undefined = whole
  for (const type of path) found = found && boxesIn(bytes, found).find((box) => box.type === type)
  return found
}

/** Whether a box only fills a gap. */
const isBlank = async (film: Blob, start: number, end: number) =>
  end - start <= MAX_FILLING_BYTES && (await read(film, start, end)).every((byte) => byte === 0)

/** Whether a note only names the program that wrote the film, as in most films. */
function namesProgramAlone(movie: Uint8Array, note: Box) {
  const [meta, ...others] = boxesIn(movie, note)
  if (note.type !== 'udta' || meta?.type !== 'meta' || others.length > 0) return false
  const list = boxesIn(movie, { content: meta.content + 4, end: meta.end }).find(({ type }) => type === 'ilst')
  return list !== undefined && boxesIn(movie, list).every(({ type }) => type === '\xa9too')
}

/** Whether a track is picture or sound. */
function isShown(movie: Uint8Array, track: Box) {
  const handler = boxWithin(movie, track, ['mdia', 'hdlr'])
  return handler !== undefined && /^(vide|soun)$/.test(typeAt(movie, handler.content + 8))
}

/** What changes in a film's head, and where other tracks run along with the film. Undefined for a damaged head. */
function cleanMovie(movie: Uint8Array, start: number): Change[] | undefined {
  boxesRead = 0
  const changes: Change[] = []
  /** Turns a box into an empty one, which all readers skip. */
  const blank = (box: Box) => {
    const bytes = new Uint8Array(box.end - box.start - 4)
    bytes.set([0x66, 0x72, 0x65, 0x65]) // "free"
    if (box.content - box.start === LONG_HEADER_BYTES) bytes.set(movie.subarray(box.start + 8, box.content), 4)
    changes.push({ start: start + box.start + 4, end: start + box.end, bytes })
  }
  const isNote = (box: Box, usual: ReadonlySet<string>) => !usual.has(box.type) && !namesProgramAlone(movie, box)
  try {
    const whole = boxAt(movie, 0, movie.length)
    for (const box of whole ? boxesIn(movie, whole) : []) {
      if (box.type !== 'trak') {
        if (isNote(box, MOVIE_BOXES)) blank(box)
      } else if (isShown(movie, box)) {
        const notes = boxesIn(movie, box).filter((each) => isNote(each, TRACK_BOXES))
        notes.forEach(blank)
      } else {
        changes.push(...samplesOf(movie, box))
        if (changes.length > MAX_PLACES) throw new RangeError('too many places')
        blank(box)
      }
    }
    return changes
  } catch (error) {
    if (error instanceof RangeError) return undefined
    throw error
  }
}

/** Where the content of a track lies in the film, one stretch a chunk. */
function samplesOf(movie: Uint8Array, track: Box): Change[] {
  const table = (type: string) => boxWithin(movie, track, ['mdia', 'minf', 'stbl', type])
  const [sizes, groups, long] = [table('stsz'), table('stsc'), table('co64')]
  const places = long ?? table('stco')
  if (!sizes || !groups || !places) return []
  const view = viewOf(movie)
  /** The table's rows, as far as it really goes. */
  const count = ({ content, end }: Box, countAt: number, rowBytes: number) =>
    Math.min(view.getUint32(content + countAt), Math.floor((end - content - countAt - 4) / rowBytes))
  const oneSize = view.getUint32(sizes.content + 4)
  const sizeOf = (sample: number) => oneSize || view.getUint32(sizes.content + 12 + sample * 4)
  const sampleCount = oneSize ? view.getUint32(sizes.content + 8) : count(sizes, 8, 4)
  const groupCount = count(groups, 4, 12)

  const spans: Change[] = []
  let [sample, group] = [0, 0]
  for (let chunk = 0; chunk < count(places, 4, long ? 8 : 4); chunk++) {
    if (group + 1 < groupCount && view.getUint32(groups.content + 8 + (group + 1) * 12) === chunk + 1) group += 1
    const last = Math.min(sampleCount, sample + view.getUint32(groups.content + 12 + group * 12))
    const place = places.content + 8 + chunk * (long ? 8 : 4)
    const start = long ? Number(view.getBigUint64(place)) : view.getUint32(place)
    let end = start
    if (oneSize) end += (last - sample) * oneSize
    else for (let each = sample; each < last; each++) end += sizeOf(each)
    sample = last
    spans.push({ start, end })
  }
  return spans
}

/** The film with other bytes in some places; where two overlap, the first one counts. */
function replaced(film: Blob, changes: readonly Change[]): Blob {
  const parts: (Blob | Uint8Array<ArrayBuffer>)[] = []
  const blanks = new Blob([new Uint8Array(BLANKS_BYTES)])
  let at = 0
  for (const { start, end: wantedEnd, bytes } of changes.toSorted((a, b) => a.start - b.start)) {
    const end = Math.min(wantedEnd, film.size)
    if (start < at || end <= start) continue
    parts.push(film.slice(at, start))
    if (bytes) parts.push(bytes.subarray(0, end - start))
    else for (at = start; at < end; at += BLANKS_BYTES) parts.push(blanks.slice(0, end - at))
    at = end
  }
  return new Blob([...parts, film.slice(at)], { type: film.type })
}
