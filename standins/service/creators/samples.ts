/*
 * Makes the sample codes, signups, memberships and applications of the creator program. Dates are
 * counted back from the `now` that is passed in, so the samples keep their age whenever they are
 * made. Players are written by name and turned into ids by `idOf`, which ties the lists to each
 * other. Signups draw their codes from the same list that the sample codes are made of, so none
 * points to a code that doesn't exist.
 */
import type { CreatorChannel } from '../../../shared/service/creators.ts'
import { chance, pick } from '../data/sample-random.ts'
import { idOf, sampleFanIds } from '../people/samples.ts'
import type { CreatorApplication, CreatorMembership, Signup, SignupCode } from './records.ts'

const DAY_MS = 86_400_000
/**
 * Used twice for memberships: for the end of a term, and for working back from the current term to
 * the first one.
 */
const TERM_DAYS = 91
const MAX_SIGNUP_DAYS = 90

/** The codes of creators, and of some players who have asked for one. */
const holders: readonly [code: string, name: string, player?: string][] = [
  ['OKTO_9', 'okto_9', 'okto_9'],
  ['ILSE', 'Ilse', 'IlseVanDoorn'],
  ['YUKIMI', 'Yukimi', 'Yukimi_雪見'],
  ['KESTREL', 'Kestrel, for talks', 'Kestrel'],
  ['MIRELLE', 'Mirelle', 'mirelle'],
  ['BRANDT', 'Brandt', 'Brandt'],
  ['KAETHE', 'Käthe', 'Käthe'],
  ['FIRSTCLIP', 'Poster at the autumn fair'],
]
/**
 * Kept out of `holders` because those become active codes and are drawn for signups. This one is
 * off, and no sample signup uses it.
 */
const oldCode: SignupCode = {
  codeId: 'code-summer26',
  code: 'SUMMER26',
  name: 'Summer jam',
  description: 'On the stickers. Off since the jam is over.',
  userId: null,
  active: false,
}

/**
 * The old code comes first because the staff's list reverses the table to show the newest at the
 * top. A holder without a player gets a null `userId`, as FIRSTCLIP does.
 */
export const sampleSignupCodes = (): SignupCode[] => [
  oldCode,
  ...holders.map(([code, name, player]) => ({
    codeId: `code-${code.toLowerCase()}`,
    code,
    name,
    userId: player ? idOf(player) : null,
    active: true,
  })),
]

/**
 * One signup for each fan, as the signups table is keyed by `userId`. A fan may draw a code
 * without an owner, and then counts for no creator.
 */
export const sampleSignups = (now: number): Signup[] =>
  sampleFanIds.map((userId) => ({
    userId,
    code: pick(holders, 'brought', userId)[0],
    at: new Date(now - chance('signed up', userId) * MAX_SIGNUP_DAYS * DAY_MS).toISOString(),
  }))

/**
 * Negative days give a date in the future, which the ends of running terms rely on.
 */
const daysAgo = (now: number, days: number) => new Date(now - days * DAY_MS).toISOString()

/** The day on which the current or last term began. Undefined for players who haven't joined yet. */
const members: readonly [
  player: string,
  status: CreatorMembership['status'],
  term?: number,
  startedDaysAgo?: number,
][] = [
  ['Käthe', 'ENDED', 1, 160],
  ['okto_9', 'ACTIVE', 3, 71],
  ['IlseVanDoorn', 'ACTIVE', 2, 24],
  ['Yukimi_雪見', 'ACTIVE', 1, 52],
  ['Tamsin', 'INVITED'],
]

/**
 * For okto_9, in term 3 since 71 days ago, the end is 71 - 91 = -20, so 20 days ahead, and the
 * membership dates from 71 + 91 * 2 = 253 days ago. Tamsin has no term number: her term is null,
 * and the default of 2 sets only the date of the invitation.
 */
export const sampleMemberships = (now: number): CreatorMembership[] =>
  members.map(([player, status, number, startedDaysAgo = 2]) => ({
    membershipId: `membership-${idOf(player)}`,
    userId: idOf(player),
    status,
    term: number
      ? {
          number,
          startsAt: daysAgo(now, startedDaysAgo),
          endsAt: daysAgo(now, startedDaysAgo - TERM_DAYS),
          correction: 0,
        }
      : null,
    createdAt: daysAgo(now, startedDaysAgo + TERM_DAYS * ((number ?? 1) - 1)),
  }))

interface Sample {
  player: string
  name?: string
  /**
   * Addresses separated by single spaces. A double space would yield an empty channel.
   */
  channels: string
  following: number
  makes: string
  days: number
  /**
   * Left out while the application is pending, which also leaves out the review date.
   */
  decided?: 'ACCEPTED' | 'REJECTED'
  note?: string
}

/** Oldest first. */
const applied: readonly Sample[] = [
  {
    player: 'IlseVanDoorn',
    name: 'Ilse van Doorn',
    channels: 'youtube.com/@ilsevandoorn twitch.tv/ilsevandoorn',
    following: 48_200,
    makes: 'Long freight runs with a lot of maths, cut down to what goes wrong.',
    days: 118,
    decided: 'ACCEPTED',
    note: 'Her docking series is the best thing on our feed.',
  },
  {
    player: 'rook-and-rye',
    name: 'Rook & Rye',
    channels: 'tiktok.com/@rookandrye',
    following: 640,
    makes: 'Two people, one keyboard. Mostly arguments.',
    days: 74,
    decided: 'REJECTED',
    note: 'Too early. Would love to see them again in autumn.',
  },
  {
    player: 'Yukimi_雪見',
    name: 'Yukimi 雪見',
    channels: 'youtube.com/@yukimi_touge tiktok.com/@yukimi.touge instagram.com/yukimi.touge',
    following: 112_000,
    makes: '峠の夜、猫、そして反省会。Night races with a cat on the wheel.',
    days: 57,
    decided: 'ACCEPTED',
  },
  {
    player: 'juno_exe',
    name: 'juno.exe',
    channels: 'twitch.tv/juno_exe',
    following: 85,
    makes: 'I let fires go out in front of a live audience.',
    days: 15,
    decided: 'REJECTED',
    note: 'Three clips so far. Funny ones.',
  },
  {
    player: 'pipsqueak',
    name: 'Pip',
    channels: 'tiktok.com/@pipsqueak.derby instagram.com/pipsqueak.derby',
    following: 9_300,
    makes: 'Small cars, big horns. One derby a day, thirty seconds each, and the horn is always real.',
    days: 6,
  },
  {
    player: 'halvard',
    channels: 'https://www.youtube.com/channel/UC-halvard_nights',
    following: 2_140,
    makes: 'One night of Longnight each week, uncut.\nI read the comments from the week before by the fire.',
    days: 3,
  },
  {
    player: 'Brandt',
    channels: 'twitch.tv/brandt_thirds youtube.com/@brandt.thirds',
    following: 17_800,
    makes: 'Endurance races with telemetry on screen, and why third place is fine.',
    days: 1,
  },
]

const PLATFORMS = { twitch: 'TWITCH', youtube: 'YOUTUBE', instagram: 'INSTAGRAM', tiktok: 'TIKTOK' } as const

function channelOf(url: string): CreatorChannel {
  const name = Object.keys(PLATFORMS).find((each) => url.includes(`${each}.`))
  return { platform: PLATFORMS[(name ?? 'twitch') as keyof typeof PLATFORMS], url }
}

/**
 * Must not exceed the `days` of a decided sample, or its review would lie in the future. The
 * youngest decided one is 15 days old, so it was reviewed 11 days ago.
 */
const DAYS_TO_DECIDE = 4

export const sampleApplications = (now: number): CreatorApplication[] =>
  applied.map(({ player, name = player, channels, following, makes, days, decided, note }) => ({
    applicationId: `application-${idOf(player)}`,
    userId: idOf(player),
    creatorName: name,
    channels: channels.split(' ').map(channelOf),
    largestFollowing: following,
    contentDescription: makes,
    createdAt: daysAgo(now, days),
    status: decided ?? 'PENDING',
    reviewNote: note,
    reviewedAt: decided && daysAgo(now, days - DAYS_TO_DECIDE),
  }))
