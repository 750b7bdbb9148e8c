/*
 * Decides which achievements a user has reached, by comparing counts with the targets of a fixed
 * catalogue. The counts come from different places: device totals and visited pages from stored
 * progress, the others straight from follows, players and posts in the shared store. A review
 * walks the catalogue, stores what is newly reached and notifies the user unless it is quiet. A
 * page visit runs the review itself, but a device report only saves totals, so its caller must run
 * the review afterwards. An achievement that has been stored stays earned, even if its count drops
 * later.
 */
import type { Progress } from './data/records.ts'
import type { Store } from './data/store.ts'
import type { Notifier } from './notifier.ts'
import type { Views } from './views.ts'

/** Totals that a desktop reports; once-only deeds count 0 or 1. */
export const deeds = ['clips', 'snips', 'styledRenders', 'styleSaved', 'vodExported'] as const
/**
 * Derived from the array, so a deed that is added there can be used in `counts` at once.
 */
type Deed = (typeof deeds)[number]

/**
 * The three names match the target of 3 in TAKE_A_TOUR, which counts distinct pages.
 */
export const tourPages = ['FEED', 'CONTENT', 'COMMUNITY'] as const

interface Achievement {
  code: string
  title: string
  description: string
  /**
   * Reached when the count is equal or higher. Each target is at least 1, so an entry without
   * `counts`, which counts as 0, is not reached by a review.
   */
  target: number
  /** What counts; achievements without it cannot be earned here yet. */
  counts?: Deed | 'tourPages' | 'following' | 'friends' | 'integrations' | 'social'
  linkRoute?: string
  onboarding?: boolean
}

/**
 * The order here is the order of the list and of the notifications from one review. Entries may
 * share a count: a user whose first report says 100 clips gets both CERTIFIED_CLIPPER (5) and
 * CLIPS_100 in the same review.
 */
const catalogue: readonly Achievement[] = [
  {
    code: 'TAKE_A_TOUR',
    title: 'Take a tour',
    description: 'Visit the feed, content and explore pages',
    target: 3,
    counts: 'tourPages',
    linkRoute: '/explore',
    onboarding: true,
  },
  {
    code: 'CERTIFIED_CLIPPER',
    title: 'Certified Clipper',
    description: "Record your first 5 clips with Kestova's desktop capture",
    target: 5,
    counts: 'clips',
    linkRoute: '/content',
    onboarding: true,
  },
  {
    code: 'SNIPPY',
    title: 'Shutterbug',
    description: 'Take 3 screenshots',
    target: 3,
    counts: 'snips',
    linkRoute: '/content',
    onboarding: true,
  },
  {
    code: 'FIND_YOUR_STYLE',
    title: 'Find Your Style',
    description: 'Create and save a template',
    target: 1,
    counts: 'styleSaved',
    linkRoute: '/content',
    onboarding: true,
  },
  {
    code: 'FRIEND_OF_A_FRIEND',
    title: 'Friend of a Friend',
    description: 'Follow 5 people',
    target: 5,
    counts: 'following',
    linkRoute: '/explore',
    onboarding: true,
  },
  {
    code: 'PRO_DESIGNER',
    title: 'Pro Designer',
    description: 'Customize your first profile theme or choose a preset',
    target: 1,
  },
  {
    code: 'ASSIMILATION',
    title: 'Assimilation',
    description: 'Add 4 integrations',
    target: 4,
    counts: 'integrations',
    linkRoute: '/dashboard/account',
  },
  {
    code: 'FIVE_FRIENDS',
    title: 'Inner Circle',
    description: 'Make 5 friends who follow you back',
    target: 5,
    counts: 'friends',
  },
  {
    code: 'FIRST_STYLED_RENDER',
    title: 'First Render',
    description: 'Render your first styled clip',
    target: 1,
    counts: 'styledRenders',
  },
  {
    code: 'RENDER_50',
    title: 'Render 50 clips',
    description: 'Render 50 styled clips',
    target: 50,
    counts: 'styledRenders',
  },
  { code: 'CLIPS_100', title: 'Take 100 clips', description: 'Record 100 clips', target: 100, counts: 'clips' },
  { code: 'CLIPS_500', title: 'Take 500 clips', description: 'Record 500 clips', target: 500, counts: 'clips' },
  {
    code: 'SNIPS_100',
    title: 'Take 100 screenshots',
    description: 'Take 100 screenshots',
    target: 100,
    counts: 'snips',
  },
  {
    code: 'SNIPS_500',
    title: 'Take 500 screenshots',
    description: 'Take 500 screenshots',
    target: 500,
    counts: 'snips',
  },
  {
    code: 'VOD_EXPORT',
    title: 'Export a VOD',
    description: 'Export a VOD to another platform',
    target: 1,
    counts: 'vodExported',
  },
  {
    code: 'SOCIAL_100',
    title: 'Social butterfly',
    description: 'Repost, like or comment on 100 posts',
    target: 100,
    counts: 'social',
  },
]

export type Achievements = ReturnType<typeof createAchievements>

interface AchievementsOptions {
  store: Store
  notifier: Notifier
  views: Views
  /**
   * Milliseconds since the epoch, as `Date` takes them.
   */
  now: () => number
}

export function createAchievements({ store, notifier, views, now }: AchievementsOptions) {
  // The empty progress for an unknown user is only a starting value. Nothing is stored until a
  // device report or a page visit puts it back.
  const progressOf = (userId: string): Progress => store.progress.get(userId) ?? { userId, devices: {}, tourPages: [] }

  function count(userId: string, what: Achievement['counts']): number {
    // Follows that carry a request id are left out, and so they don't count towards friends
    // either. It is a function so that the store is searched just for the two counts that need it.
    const following = () => store.follows.filter((each) => each.followerId === userId && !each.requestId)
    if (what === undefined) return 0
    if (what === 'tourPages') return progressOf(userId).tourPages.length
    if (what === 'following') return following().length
    if (what === 'friends') return following().filter((each) => views.isFriend(userId, each.followedId)).length
    if (what === 'integrations') return Object.keys(store.players.get(userId)?.integrations ?? {}).length
    if (what === 'social') {
      // A post counts once, even if the user has both reacted to it and reposted it.
      return store.posts.filter((post) => userId in post.reactions || post.reposterIds.includes(userId)).length
    }
    // Only deeds are left here. Their totals are added up over the user's devices, and a device
    // that never reported this deed adds 0: 3 clips on one device and 2 on another make 5.
    return Object.values(progressOf(userId).devices).reduce((sum, device) => sum + (device[what] ?? 0), 0)
  }

  /** Gives what has been reached since; earlier work that is credited later makes no noise. */
  function review(userId: string, { quiet = false } = {}) {
    for (const { code, title, description, target, counts } of catalogue) {
      // What is already stored is skipped before anything is counted, so it keeps its first date
      // and isn't announced again.
      if (store.achievements.get(`${userId} ${code}`) || count(userId, counts) < target) continue
      store.achievements.put({ userId, code, earnedAt: new Date(now()).toISOString(), showcased: false })
      // Runs after the achievement is stored. Quiet reviews store exactly the same record and
      // leave out just this step.
      if (!quiet) notifier.notify(userId, { type: 'ACHIEVEMENT', title, body: description })
    }
  }

  return {
    review,
    list: (userId: string) =>
      catalogue.map(({ code, title, description, target, counts, linkRoute, onboarding = false }) => {
        // The key is the user id and the code with a space between, the same as in the review.
        const earned = store.achievements.get(`${userId} ${code}`)
        // An earned achievement shows its full target even if the count has dropped since, for
        // example after unfollowing someone. Otherwise the count is capped: 7 of 5 shows as 5.
        const current = earned ? target : Math.min(count(userId, counts), target)
        return { code, title, description, target, onboarding, linkRoute, current, earnedAt: earned?.earnedAt }
      }),
    earned: (userId: string) =>
      store.achievements
        .filter((each) => each.userId === userId)
        .map(({ code, earnedAt, showcased }) => {
          // A stored code that the catalogue doesn't know is still returned, with the code as its
          // title.
          const { title, description } = catalogue.find((each) => each.code === code) ?? {
            title: code,
            description: '',
          }
          return {
            achievementId: code,
            achievementCode: code,
            title,
            description,
            earnedAt,
            createdAt: earnedAt,
            showcased,
          }
        }),
    reportDevice(userId: string, deviceId: string, totals: Readonly<Record<string, number>>) {
      const { devices, ...rest } = progressOf(userId)
      // Totals replace the device's earlier ones and are not added to them, so repeating a report
      // changes nothing. Deeds that the report leaves out keep their last total, and other devices
      // are untouched.
      store.progress.put({ ...rest, devices: { ...devices, [deviceId]: { ...devices[deviceId], ...totals } } })
    },
    visitPage(userId: string, page: string) {
      const progress = progressOf(userId)
      // The set keeps each page once, so visiting FEED twice counts as 1. It must be stored before
      // the review, which reads the progress from the store again.
      store.progress.put({ ...progress, tourPages: [...new Set([...progress.tourPages, page])] })
      review(userId)
    },
  }
}
