/**
 * The sample videos that are made from pictures at the first start, with their lengths in seconds. Players' posts about
 * a game show its videos in this order.
 */
export const sampleFilms: Readonly<Record<string, number>> = {
  'reach-1': 8,
  'reach-2': 7,
  'reach-1-tall': 6,
  'reach-3': 6,
  'quorum-1': 6,
  'quorum-3': 7,
  'quorum-2': 5,
  'saltmere-1': 7,
  'saltmere-2': 8,
  'saltmere-1-tall': 7,
  'saltmere-3': 6,
  'driftline-1': 6,
  'driftline-2': 5,
  'driftline-3': 7,
  'driftline-2-wide': 6,
  'emberwake-1': 7,
  'emberwake-2': 8,
  'emberwake-3': 5,
  'longnight-1': 6,
  'longnight-2': 8,
  'longnight-3': 7,
  'debt-1': 5,
  'debt-2': 6,
  'debt-3': 8,
  'derby-1': 5,
  'derby-2': 6,
  'derby-1-square': 5,
  'derby-3': 7,
  'gloamwood-1': 8,
  'gloamwood-2': 6,
  'gloamwood-3': 7,
}

const shapes: Readonly<Record<string, { width: number; height: number }>> = {
  tall: { width: 720, height: 1280 },
  square: { width: 960, height: 960 },
  wide: { width: 1680, height: 720 },
}

export const sizeOfFilm = (film: string) => shapes[film.split('-')[2] ?? ''] ?? { width: 1280, height: 720 }

/** The picture from which a sample video is made. */
export const pictureOfFilm = (film: string) => film.split('-').slice(0, 2).join('-')

/** The preview picture of a sample video. Videos of an unusual shape have their own: their first frame. */
export const posterOfFilm = (film: string) =>
  film === pictureOfFilm(film) ? `pictures/${film}.webp` : `films/${film}.jpg`

const gameOfFilm: Readonly<Record<string, string>> = {
  reach: 'Hollow Reach',
  quorum: 'Dust Quorum',
  saltmere: 'Saltmere',
  driftline: 'Driftline 88',
  emberwake: 'Emberwake',
  longnight: 'Longnight',
  debt: 'Orbital Debt',
  derby: 'Pocket Derby',
  gloamwood: 'Gloamwood',
}

/** The game that a sample video shows. */
export const gameNameOf = (film: string) => gameOfFilm[film.split('-')[0] ?? ''] ?? ''
