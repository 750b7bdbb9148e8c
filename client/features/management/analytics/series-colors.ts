export const TEAL = 'var(--color-accent)'
export const VIOLET = 'var(--color-violet-400)'
export const LIME = 'var(--color-lime-400)'
export const PINK = 'var(--color-pink-400)'

/** Colours for lines that can only be told apart by them. */
export const PALETTE = [
  TEAL,
  VIOLET,
  LIME,
  PINK,
  'var(--color-text)',
  'var(--color-blue-400)',
  'var(--color-orange-400)',
  'var(--color-teal-700)',
]
