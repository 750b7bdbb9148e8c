/**
 * Removes the metadata that phones and cameras write into MP4 and MOV films: place, device, owner, route. It is
 * overwritten in place, so that nothing has to be encoded or moved, however long the film is. Other kinds of film, and
 * damaged ones, stay as they are.
 */
export async function filmWithoutTraces(film: Blob): Promise<Blob> {
  const changes: Change[] = []
  for (let at = 0, count = 0; at + HEADER_BYTES <= film.size && count < MAX_BOXES; count++) {
    const box = boxAt(await read(film, at, at + LONG_HEADER_BYTES), 0, film.size - at)
    if (!box || (count === 0 && !FIRST_BOXES.has(box.type))) return film
    const end = at + box.end
    if (NOTES.has(box.type)) changes.push(emptied({ start: at + box.content, end }))
    if (box.type === 'moov' && box.end <= MAX_MOVIE_BYTES) changes.push(...(await cleanMovie(film, at, end)))
    at = end
  }
  return changes.length > 0 ? replaced(film, changes) : film
}

/** From the first byte up to the one behind the last. */
interface Span {
  readonly start: number
  readonly end: number
}
interface Change {
  readonly start: number
  readonly bytes: Uint8Array<ArrayBuffer>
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
const MAX_MOVIE_BYTES = 64 * 2 ** 20
const FIRST_BOXES = new Set(['ftyp', 'moov', 'mdat', 'free', 'skip', 'wide', 'pnot'])
const NOTES = new Set(['udta', 'meta', 'uuid'])
/** Of tracks that are seen or heard. All others are notes that run along with the film. */
const SHOWN_TRACKS = new Set(['vide', 'soun', 'sbtl', 'subt', 'text', 'clcp', 'tmcd'])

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

function boxesIn(bytes: Uint8Array, { content, end }: Pick<Box, 'content' | 'end'>): Box[] {
  const boxes: Box[] = []
  for (let box = boxAt(bytes, content, end); box; box = boxAt(bytes, box.end, end)) boxes.push(box)
  return boxes
}

function boxWithin(bytes: Uint8Array, whole: Box, path: readonly string[]): Box | undefined {
  let found: Box | undefined = whole
  for (const type of path) found = found && boxesIn(bytes, found).find((box) => box.type === type)
  return found
}

const emptied = ({ start, end }: Span): Change => ({ start, bytes: new Uint8Array(end - start) })

/** Whether a note only names the program that wrote the film, as in most films. */
function namesProgramAlone(movie: Uint8Array, note: Box) {
  const [meta, ...others] = boxesIn(movie, note)
  if (note.type !== 'udta' || meta?.type !== 'meta' || others.length > 0) return false
  const list = boxesIn(movie, { content: meta.content + 4, end: meta.end }).find(({ type }) => type === 'ilst')
  return list !== undefined && boxesIn(movie, list).every(({ type }) => type === '\xa9too')
}

/** What changes in a film's head, and where notes run along with the film. A damaged head stays. */
async function cleanMovie(film: Blob, start: number, end: number): Promise<Change[]> {
  const movie = await read(film, start, end)
  const changes: Change[] = []
  /** Turns a box into an empty one, which all readers skip. */
  const blank = (box: Box) => {
    const bytes = new Uint8Array(box.end - box.start - 4)
    bytes.set([0x66, 0x72, 0x65, 0x65]) // "free"
    if (box.content - box.start === LONG_HEADER_BYTES) bytes.set(movie.subarray(box.start + 8, box.content), 4)
    changes.push({ start: start + box.start + 4, bytes })
  }
  const isNote = (box: Box) => NOTES.has(box.type) && !namesProgramAlone(movie, box)
  try {
    const whole = boxAt(movie, 0, movie.length)
    for (const box of whole ? boxesIn(movie, whole) : []) {
      const handler = box.type === 'trak' ? boxWithin(movie, box, ['mdia', 'hdlr']) : undefined
      if (handler && !SHOWN_TRACKS.has(typeAt(movie, handler.content + 8))) {
        changes.push(...samplesOf(movie, box).map(emptied))
        blank(box)
      } else if (isNote(box)) blank(box)
      else if (box.type === 'trak') boxesIn(movie, box).filter(isNote).forEach(blank)
    }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
  }
  return changes
}

/** Where the content of a track lies in the film, one stretch a chunk. */
function samplesOf(movie: Uint8Array, track: Box): Span[] {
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

  const spans: Span[] = []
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
  let at = 0
  for (const { start, bytes } of changes.toSorted((a, b) => a.start - b.start)) {
    const end = Math.min(start + bytes.length, film.size)
    if (start < at || end <= start) continue
    parts.push(film.slice(at, start), bytes.subarray(0, end - start))
    at = end
  }
  return new Blob([...parts, film.slice(at)], { type: film.type })
}
