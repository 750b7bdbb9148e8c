/** A clip in the library that the picture of the program shows. */
export interface SampleClip {
  readonly game: string
  /**
   * Address from the site's root, put together by `clip`: 'derby' becomes '/home-hero/derby.webp'.
   */
  readonly picture: string
  readonly title: string
  /**
   * A finished text such as '0:21', not a number of seconds.
   */
  readonly length: string
  /**
   * Stays in hours for older clips too, so 48 means two days and 96 means four.
   */
  readonly hoursAgo: number
  readonly isPosted: boolean
}

const clip = (
  game: string,
  file: string,
  title: string,
  length: string,
  hoursAgo: number,
  isPosted: boolean,
): SampleClip => ({
  game,
  picture: `/home-hero/${file}.webp`,
  title,
  length,
  hoursAgo,
  isPosted,
})

export const sampleGroups = [
  {
    name: 'today',
    clips: [
      clip('Pocket Derby', 'derby', 'Won it by a nose', '0:21', 2, true),
      clip('Saltmere', 'saltmere', 'The bell rang at sunset', '0:55', 3, false),
      clip('Emberwake', 'emberwake', 'Orrun at one hit', '1:12', 5, true),
    ],
  },
  {
    name: 'thisWeek',
    clips: [
      clip('Longnight', 'longnight', 'Wood for one hour', '0:48', 48, false),
      clip('Driftline 88', 'driftline', 'Third to first', '0:27', 72, true),
      clip('Hollow Reach', 'reach', 'Eight rounds left', '0:30', 96, true),
    ],
  },
]

const FALLBACK = '/DefaultCover.png'

/**
 * Handles a picture's error event. The check of the ending stops an endless loop: if the fallback
 * can't be loaded either, setting it again would raise the next error. `src` reads as a full
 * address, so only its end can be compared.
 */
export function showFallback({ target }: Event) {
  if (target instanceof HTMLImageElement && !target.src.endsWith(FALLBACK)) target.src = FALLBACK
}
