/** Cosines and sines of 2πr/N for r below N/2. */
export interface Twiddles {
  cos: Float64Array
  sin: Float64Array
}

export function createTwiddles(size: number): Twiddles {
  const angles = Float64Array.from({ length: size / 2 }, (_, r) => (2 * Math.PI * r) / size)
  return { cos: angles.map(Math.cos), sin: angles.map(Math.sin) }
}

/** Transforms complex numbers in place, unscaled. The length is a power of two, and the tables are made for it. */
export function fftInPlace(re: Float64Array, im: Float64Array, { cos, sin }: Twiddles, inverse: boolean): void {
  const size = re.length
  reverseBits(re, im)
  for (let span = 2; span <= size; span *= 2) {
    const half = span / 2
    const step = size / span
    for (let start = 0; start < size; start += span)
      for (let k = 0; k < half; k++) {
        const a = start + k
        const b = a + half
        const c = at(cos, k * step)
        const s = inverse ? at(sin, k * step) : -at(sin, k * step)
        const bRe = at(re, b) * c - at(im, b) * s
        const bIm = at(re, b) * s + at(im, b) * c
        re[b] = at(re, a) - bRe
        im[b] = at(im, a) - bIm
        re[a] = at(re, a) + bRe
        im[a] = at(im, a) + bIm
      }
  }
}

function reverseBits(re: Float64Array, im: Float64Array) {
  const size = re.length
  for (let i = 1, j = 0; i < size; i++) {
    let bit = size >> 1
    for (; j & bit; bit >>= 1) j ^= bit
    j ^= bit
    if (i >= j) continue
    swap(re, i, j)
    swap(im, i, j)
  }
}

function swap(values: Float64Array, i: number, j: number) {
  const kept = at(values, i)
  values[i] = at(values, j)
  values[j] = kept
}

/**
 * A value of a signal; everything outside it is silence. The bounds are looked at first because a single read past them
 * makes every later read several times slower.
 */
export const at = (values: Float64Array | Float32Array, index: number) =>
  index >= 0 && index < values.length ? (values[index] ?? 0) : 0
