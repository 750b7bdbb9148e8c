/*
 * Supplies the sample posts whose rating differs from the `FRIENDLY` that `samples.ts` gives to
 * its others. `scannedSamples` there turns each entry into a post and numbers it by its place in
 * this list, so an entry inserted in the middle changes the ids and slugs of those after it.
 */
import type { Rating } from './scan.ts'

/** Posts that the content scan has rated, and the reasons. */
export const scannedPosts: readonly {
  /**
   * Apart from `rating` and `labels`, the fields are spread into a `PostSample`, so their names
   * must match that type. Likes, reposts and views are filled in as 0.
   */
  author: string
  film: string
  hours: number
  title: string
  caption?: string
  picture?: boolean
  rating: Rating
  labels: string
}[] = [
  {
    author: 'mild_panic',
    film: 'longnight-1',
    hours: 61,
    title: 'what the wolves left of him',
    rating: 'INAPPROPRIATE',
    labels: 'graphic violence 0.94, blood 0.91',
  },
  {
    author: 'lagspike_lou',
    film: 'quorum-2',
    hours: 74,
    title: 'FREE SKINS, no survey',
    caption: 'Log in with your account at the address in the clip, only today',
    rating: 'INAPPROPRIATE',
    labels: 'scam 0.97',
  },
  {
    author: 'kettle_on',
    film: 'gloamwood-1',
    hours: 118,
    title: 'the mod nobody asked for',
    rating: 'INAPPROPRIATE',
    labels: 'nudity 0.71',
  },
  {
    author: 'third_wheel_tom',
    film: 'reach-1',
    hours: 203,
    title: 'said it on open voice, keep the sound off',
    picture: true,
    rating: 'INAPPROPRIATE',
    labels: 'harassment 0.88, strong language 0.83',
  },
  {
    author: 'OwlHours',
    film: 'reach-2',
    hours: 66,
    title: 'The medbay, and why the door was locked',
    caption: 'Not for breakfast. #hollowreach',
    rating: 'MATURE',
    labels: 'blood 0.82',
  },
  {
    author: 'NineLivesLeft',
    film: 'debt-1',
    hours: 97,
    title: 'All 381 deliveries on red',
    rating: 'MATURE',
    labels: 'gambling 0.9',
  },
  {
    author: 'saltlamp',
    film: 'saltmere-1',
    hours: 161,
    title: 'Rum ration, day nine',
    caption: '#saltmere',
    rating: 'MATURE',
    labels: 'alcohol 0.78, strong language 0.64',
  },
]
