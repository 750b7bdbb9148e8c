/** The filter looks ahead for so long, and gives everything later by that. */
const AHEAD_SEC = 0.005
const AHEAD_SAMPLES = 240

/** Keeps a mix that became too loud from crackling, without moving it in time. */
export const LIMITER = [
  `apad=pad_len=${AHEAD_SAMPLES}`,
  `alimiter=limit=0.95:attack=${AHEAD_SEC * 1000}:release=50:level=0`,
  `atrim=start=${AHEAD_SEC},asetpts=PTS-${AHEAD_SEC}/TB`,
].join()
