/*
 * Keeps the earned achievements and the progress of players in two tables, and gives achievements
 * when a count reaches its target in the catalogue. The counts combine stored progress with what
 * follows, posts, profiles and the player record say at that moment. Both the review and a direct
 * award end in one function that stores an achievement once and notifies the player. Device
 * reports only save totals, so a review has to follow them, while page visits review by
 * themselves. Choosing what a profile shows changes the place of earned records and nothing else.
 */
import type { Store } from '../data/store.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { Follows } from '../people/follows.ts'
import type { Player } from '../people/records.ts'
import type { Posts } from '../posts/posts.ts'
import type { Profiles } from '../profiles/profiles.ts'
import { hasLooks } from '../profiles/theme.ts'
import { type Achievement, catalogue } from './catalogue.ts'
import type { EarnedAchievement, Progress } from './records.ts'
import { sampleAchievements } from './samples.ts'

interface AchievementsOptions {
  store: Store
  notifications: Notifications
  follows: Follows
  posts: Posts
  profiles: Profiles
  now: () => number
}

/**
 * The default for `showcased` applies only where the record doesn't say: a record with a place,
 * even place 0, is shown, and one without is not. Older records keep their own answer and get null
 * as their sort order.
 */
function view({ code, earnedAt, place, showcased = place !== undefined }: EarnedAchievement) {
  const known = catalogue.find((each) => each.code === code)
  return {
    achievementId: code,
    achievementCode: code,
    title: known?.title ?? code,
    description: known?.description ?? '',
    onboarding: known?.onboarding ?? false,
    earnedAt,
    dateAchieved: earnedAt,
    showcased,
    sortOrder: place ?? null,
  }
}

export type Achievements = ReturnType<typeof createAchievements>

export function createAchievements({ store, notifications, follows, posts, profiles, now }: AchievementsOptions) {
  // One record for each player and code. Every lookup by key below builds the same string, so the
  // format must change everywhere together.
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
    // Becomes 1 or 0, which is enough for a target of 1.
    if (what === 'themes') return Number(hasLooks(profiles.pageOf(player.userId).theme))
    if (what === 'social') return posts.countTouchedBy(player)
    // What remains is a deed, which is added up over all devices of the player.
    return Object.values(progressOf(player).devices).reduce((sum, device) => sum + (device[what] ?? 0), 0)
  }

  function give({ userId }: Player, { code }: Achievement, quiet = false) {
    // Both callers rely on this check. It keeps the first date and prevents a second notification.
    if (achievements.get(`${userId} ${code}`)) return
    // Stored without a place, so it isn't shown on the profile until the player chooses it.
    achievements.put({ userId, code, earnedAt: new Date(now()).toISOString() })
    if (!quiet) notifications.notify(userId, { type: 'ACHIEVEMENT', notice: code })
  }

  /**
   * Gives the player all achievements that they have reached. `quiet` sends no notification, for achievements that are
   * added later for earlier deeds.
   */
  function review(player: Player, { quiet = false } = {}) {
    // This also counts for achievements that the player already has, which `give` then ignores.
    for (const each of catalogue) if (count(player, each.counts) >= each.target) give(player, each, quiet)
  }

  return {
    review,
    award(player: Player, code: 'GAME_JAM_WINNER') {
      // Skips the count. GAME_JAM_WINNER has no `counts`, so its count of 0 never reaches the
      // target of 1 in a review.
      for (const each of catalogue) if (each.code === code) give(player, each)
    },
    /** All achievements with the player's progress, and those that staff have given them. */
    list: (player: Player) =>
      catalogue.flatMap(({ counts, ...achievement }) => {
        const { code, title, description, target, linkRoute, prerequisite, onboarding = false } = achievement
        const earned = achievements.get(`${player.userId} ${code}`)
        // Achievements that can't be worked towards stay hidden until the player has them.
        if (!counts && !earned) return []
        // Stays at the target once earned, even if the count falls again.
        const current = earned ? target : Math.min(count(player, counts), target)
        const earnedAt = earned?.earnedAt
        return { code, title, description, target, onboarding, linkRoute, prerequisite, current, earnedAt }
      }),
    /** Latest first. */
    earned: (userId: string) =>
      achievements
        .filter((each) => each.userId === userId)
        .toSorted((a, b) => b.earnedAt.localeCompare(a.earnedAt))
        .map(view),
    /** Shows these on the player's profile, in this order, and no others. */
    showcase({ userId }: Player, codes: readonly string[]) {
      // Goes through what the player has earned, so codes that they haven't earned are ignored.
      // They still take up a number: if the first of two codes is unknown, the second gets place
      // 1. A repeated code gets its first position.
      for (const { code } of achievements.filter((each) => each.userId === userId)) {
        const place = codes.indexOf(code)
        // The older flag is cleared too, because it would otherwise override what `view` derives
        // from the place.
        achievements.change(`${userId} ${code}`, { place: place < 0 ? undefined : place, showcased: undefined })
      }
    },
    forget({ userId }: Player) {
      achievements.remove((each) => each.userId === userId)
      progress.remove((each) => each.userId === userId)
    },
    reportDevice(player: Player, deviceId: string, totals: Readonly<Record<string, number>>) {
      const { devices, ...rest } = progressOf(player)
      // Replaces this device's totals by deed and keeps those that the report doesn't mention, so
      // a repeated report doesn't count twice.
      progress.put({ ...rest, devices: { ...devices, [deviceId]: { ...devices[deviceId], ...totals } } })
    },
    visitPage(player: Player, page: string) {
      const before = progressOf(player)
      // Stored before the review, which reads it back. A page that was visited before adds
      // nothing.
      progress.put({ ...before, tourPages: [...new Set([...before.tourPages, page])] })
      review(player)
    },
  }
}
