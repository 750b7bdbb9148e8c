import type { Store } from '../data/store.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { Follows } from '../people/follows.ts'
import type { Player } from '../people/records.ts'
import type { Posts } from '../posts/posts.ts'
import type { Profiles } from '../profiles/profiles.ts'
import { hasLooks } from '../profiles/theme.ts'
import type { EarnedAchievement, Progress } from './records.ts'
import { sampleAchievements } from './samples.ts'

/** Totals that a desktop reports; once-only deeds count 0 or 1. */
export const deeds = ['clips', 'snips', 'styledRenders', 'styleSaved', 'vodExported'] as const
type Deed = (typeof deeds)[number]

export const tourPages = ['FEED', 'CONTENT', 'COMMUNITY'] as const

interface Achievement {
  code: string
  title: string
  description: string
  target: number
  /** What counts; without it, staff award the achievement. */
  counts?: Deed | 'tourPages' | 'following' | 'friends' | 'integrations' | 'social' | 'themes'
  linkRoute?: string
  onboarding?: boolean
}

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
    counts: 'themes',
    linkRoute: '/profile?edit=design',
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
  { code: 'GAME_JAM_WINNER', title: 'Game Jam Winner', description: 'Win a Kestova game jam', target: 1 },
]

interface AchievementsOptions {
  store: Store
  notifications: Notifications
  follows: Follows
  posts: Posts
  profiles: Profiles
  now: () => number
}

function view({ code, earnedAt, place }: EarnedAchievement) {
  const known = catalogue.find((each) => each.code === code)
  return {
    achievementId: code,
    achievementCode: code,
    title: known?.title ?? code,
    description: known?.description ?? '',
    onboarding: known?.onboarding ?? false,
    earnedAt,
    dateAchieved: earnedAt,
    showcased: place !== undefined,
    sortOrder: place ?? null,
  }
}

export type Achievements = ReturnType<typeof createAchievements>

export function createAchievements({ store, notifications, follows, posts, profiles, now }: AchievementsOptions) {
  const achievements = store.table<EarnedAchievement>(
    'achievements',
    ({ userId, code }) => `${userId} ${code}`,
    sampleAchievements,
  )
  const progress = store.table<Progress>('achievement-progress', ({ userId }) => userId)

  const progressOf = ({ userId }: Player): Progress => progress.get(userId) ?? { userId, devices: {}, tourPages: [] }

  function count(player: Player, what: Achievement['counts']): number {
    if (what === undefined) return 0
    if (what === 'tourPages') return progressOf(player).tourPages.length
    if (what === 'following') return follows.counts(player.userId).following
    if (what === 'friends') return follows.friendsFor(player, player.userId).length
    if (what === 'integrations') return Object.keys(player.integrations).length
    if (what === 'themes') return Number(hasLooks(profiles.pageOf(player.userId).theme))
    if (what === 'social') return posts.countTouchedBy(player)
    return Object.values(progressOf(player).devices).reduce((sum, device) => sum + (device[what] ?? 0), 0)
  }

  function give({ userId }: Player, { code, title, description }: Achievement, quiet = false) {
    if (achievements.get(`${userId} ${code}`)) return
    achievements.put({ userId, code, earnedAt: new Date(now()).toISOString() })
    if (!quiet) notifications.notify(userId, { type: 'ACHIEVEMENT', title, body: description })
  }

  /** Gives what has been reached since; earlier work that is credited later makes no noise. */
  function review(player: Player, { quiet = false } = {}) {
    for (const each of catalogue) if (count(player, each.counts) >= each.target) give(player, each, quiet)
  }

  return {
    review,
    award(player: Player, code: 'GAME_JAM_WINNER') {
      for (const each of catalogue) if (each.code === code) give(player, each)
    },
    /** What can be earned, and what staff awarded. */
    list: (player: Player) =>
      catalogue.flatMap(({ code, title, description, target, counts, linkRoute, onboarding = false }) => {
        const earned = achievements.get(`${player.userId} ${code}`)
        if (!counts && !earned) return []
        const current = earned ? target : Math.min(count(player, counts), target)
        return { code, title, description, target, onboarding, linkRoute, current, earnedAt: earned?.earnedAt }
      }),
    /** The latest first. */
    earned: (userId: string) =>
      achievements
        .filter((each) => each.userId === userId)
        .toSorted((a, b) => b.earnedAt.localeCompare(a.earnedAt))
        .map(view),
    /** Shows these on the player's profile, in this order, and no others. */
    showcase({ userId }: Player, codes: readonly string[]) {
      for (const { place: _old, ...each } of achievements.filter((earned) => earned.userId === userId)) {
        const place = codes.indexOf(each.code)
        achievements.put(place < 0 ? each : { ...each, place })
      }
    },
    forget({ userId }: Player) {
      achievements.remove((each) => each.userId === userId)
      progress.remove((each) => each.userId === userId)
    },
    reportDevice(player: Player, deviceId: string, totals: Readonly<Record<string, number>>) {
      const { devices, ...rest } = progressOf(player)
      progress.put({ ...rest, devices: { ...devices, [deviceId]: { ...devices[deviceId], ...totals } } })
    },
    visitPage(player: Player, page: string) {
      const before = progressOf(player)
      progress.put({ ...before, tourPages: [...new Set([...before.tourPages, page])] })
      review(player)
    },
  }
}
