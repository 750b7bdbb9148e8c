import { argList, decimal } from '../tool/arg-list.ts'
import { readFilm } from './film-bytes.ts'

/**
 * Recorders rarely wait longer before they write a whole picture again. From ten seconds on, the media tool would take
 * the time before a cut for a leap of the clock.
 */
const WHOLE_PICTURE_SEC = 9
/** The first byte of each packet of a transport stream. */
const PACKET_START = 0x47
const PACKET_BYTES = 188

/**
 * How much earlier than wanted a film is read. Most have an index, which leads to the last whole picture before a time.
 * Transport streams have none, and the media tool would begin with the next one.
 */
export async function leadOf(path: string): Promise<number> {
  const start = await readFilm(path, (film) => film.at(0, PACKET_BYTES + 1))
  const isTransportStream = start?.[0] === PACKET_START && start[PACKET_BYTES] === PACKET_START
  return isTransportStream ? WHOLE_PICTURE_SEC : 0
}

/**
 * Lets the media tool read a film from the frame that is shown at a time, in its own count, and count on from there.
 * Where the first frame comes a little after 0, some films would lose all up to the next whole picture if the tool had to
 * look for 0.
 */
export function readFrom(sec: number, leadSec = 0): string[] {
  if (sec <= 0) return []
  const fromSec = Math.max(0, sec - leadSec)
  const shift = fromSec < sec ? argList`-itsoffset ${decimal(fromSec - sec, 6)}` : []
  return [...shift, ...argList`-noaccurate_seek -ss ${decimal(fromSec, 6)}`]
}

/** Holds the last frame, as recordings may leave out frames to their end. Whoever uses this says when to stop. */
export const HELD_ON = 'tpad=stop=-1:stop_mode=clone'

/** The one frame that is on the screen at the time that is read from. */
export const SHOWN_FIRST = `${HELD_ON},fps=30:start_time=0,trim=end_frame=1`
