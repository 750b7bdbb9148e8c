/*
 * Lists the achievements as plain data, together with the deeds and tour pages that can be
 * counted. The service walks this list both to give achievements and to show progress, and the
 * routes use the two name lists to check and pick what a client sends. Adding an entry with an
 * existing kind of count needs no other code, whereas a new kind also needs a branch in the
 * service's count.
 */
import type { AchievementCode } from '../texts/notice-texts.ts'

/** Totals that the desktop app reports. For things that can only be done once, the total is 0 or 1. */
export const deeds = ['clips', 'snips', 'styledRenders', 'styleSaved', 'vodExported'] as const
/**
 * Follows the array, so `counts` accepts exactly the deeds that a report can carry.
 */
type Deed = (typeof deeds)[number]

/**
 * A tour visit with another name is refused by the route. The number of names equals the target of
 * TAKE_A_TOUR, so a page that is added or removed here affects whether the tour needs all of them.
 */
export const tourPages = ['FEED', 'CONTENT', 'COMMUNITY'] as const

export interface Achievement {
  /**
   * Also sent as the notice of the notification, which is why its type comes from the notice
   * texts. It is part of the key of stored records: after a rename, records with the old code show
   * that code as their title.
   */
  code: AchievementCode
  title: string
  description: string
  /**
   * The lowest count that earns the achievement. Progress is never shown above it.
   */
  target: number
  /** What is counted. Without it, only staff can give the achievement. */
  counts?: Deed | 'tourPages' | 'following' | 'friends' | 'integrations' | 'social' | 'themes'
  linkRoute?: string
  /** The code of the achievement that must be earned first. */
  prerequisite?: string
  /**
   * Reported as false where it is left out.
   */
  onboarding?: boolean
}

/**
 * Players see their progress in this order, and one review gives achievements in this order.
 * Entries with the same count are independent: 100 screenshots reach both SNIPPY and SNIPS_100.
 */
export const catalogue: readonly Achievement[] = [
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
    prerequisite: 'FRIEND_OF_A_FRIEND',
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
