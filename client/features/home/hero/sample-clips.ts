/** The library that the page's picture of the program shows. Its words are part of the picture, as in a screenshot. */
export interface SampleClip {
  readonly game: string
  readonly picture: string
  readonly title: string
  readonly length: string
  readonly age: string
  readonly isPosted: boolean
}

const clip = (
  game: string,
  file: string,
  title: string,
  length: string,
  age: string,
  isPosted: boolean,
): SampleClip => ({
  game,
  picture: `/home-hero/${file}.webp`,
  title,
  length,
  age,
  isPosted,
})

export const sampleGroups = [
  {
    title: 'Today',
    clips: [
      clip('Pocket Derby', 'derby', 'Won it by a nose', '0:21', '2h ago', true),
      clip('Saltmere', 'saltmere', 'The bell rang at sunset', '0:55', '3h ago', false),
      clip('Emberwake', 'emberwake', 'Orrun at one hit', '1:12', '5h ago', true),
    ],
  },
  {
    title: 'This week',
    clips: [
      clip('Longnight', 'longnight', 'Wood for one hour', '0:48', '1d ago', false),
      clip('Driftline 88', 'driftline', 'Third to first', '0:27', '2d ago', true),
      clip('Hollow Reach', 'reach', 'Eight rounds left', '0:30', '3d ago', true),
    ],
  },
]

const FALLBACK = '/DefaultCover.png'

export function showFallback({ target }: Event) {
  if (target instanceof HTMLImageElement && !target.src.endsWith(FALLBACK)) target.src = FALLBACK
}
