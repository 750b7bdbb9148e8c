/** Television is a thousandth slower than it is named: 29.97 frames a second are called 30. */
export const NTSC_SLOWNESS = 1.001

/** Rates are told to two decimals. */
const ROUNDED = 0.011
export const isWholeRate = (fps: number) => Math.abs(fps - Math.round(fps)) < ROUNDED
export const isNtscRate = (fps: number) => !isWholeRate(fps) && isWholeRate(fps * NTSC_SLOWNESS)
