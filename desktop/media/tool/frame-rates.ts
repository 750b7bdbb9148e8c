/** NTSC frame rates are a thousandth slower than their names: "30" means 29.97 frames a second. */
export const NTSC_SLOWNESS = 1.001

/** Rates are told to two decimals. */
const ROUNDED = 0.011
export const isWholeRate = (fps: number) => Math.abs(fps - Math.round(fps)) < ROUNDED
export const isNtscRate = (fps: number) => !isWholeRate(fps) && isWholeRate(fps * NTSC_SLOWNESS)

/** The rate that was rounded: in a long film, "23.98" would repeat a frame every four minutes. */
export const exactRate = (fps: number) => (isNtscRate(fps) ? Math.round(fps * NTSC_SLOWNESS) / NTSC_SLOWNESS : fps)
