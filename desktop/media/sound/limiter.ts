/** The filter delays the sound by this time, because it looks ahead. */
const AHEAD_SEC = 0.005
const AHEAD_SAMPLES = 240

/** Keeps a mix that became too loud from crackling, without moving it in time. */
export const LIMITER = [
  `apad=pad_len=${AHEAD_SAMPLES}`,
  `alimiter=limit=0.95:attack=${AHEAD_SEC * 1000}:release=50:level=0`,
  `atrim=start=${AHEAD_SEC},asetpts=PTS-${AHEAD_SEC}/TB`,
].join()
