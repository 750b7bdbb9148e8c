/*
 * Builds the sample activities and their members from one handwritten list. An entry's position in
 * the list gives the number behind its ids, so the two exported builders agree with each other
 * without sharing any state. Both need the same "now", because all times are counted from it.
 * Inserting or moving an entry changes the ids of those after it, so code that uses a fixed sample
 * number depends on the order.
 */
import { pickSome } from '../data/sample-random.ts'
import { findGame } from '../games/catalogue.ts'
import { idOf, samplePlayerIds } from '../people/samples.ts'
import { decideMatch, roundsOf, setMatchLive } from './bracket.ts'
import type { Activity, Bracket, Member } from './records.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS

/** The ids have the same form as all others, because links recognise by it whether they contain an id or a slug. */
const sampleId = (kind: number, number: number) => `4b657374-6f76-400${kind}-8000-${String(number).padStart(12, '0')}`
/**
 * Numbers start at 1: the first entry in the list is activity 1.
 */
export const sampleActivityId = (number: number) => sampleId(1, number)
/**
 * Leaves room for 999 members in each activity: member 1 of activity 2 gets 2001, and member 60 of
 * activity 11 gets 11060. With more, the numbers would run into those of the next activity.
 */
const memberId = (activity: number, member: number) => sampleId(2, activity * 1000 + member)
/**
 * Questions count from 0, so activity 2 has 20 and 21. Ten fit; an eleventh would get 30, which is
 * the first question of activity 3.
 */
const questionId = (activity: number, question: number) => sampleId(3, activity * 10 + question)

/**
 * Players and games are given by name and turned into ids when the samples are built. Fields that
 * are left out get their defaults there, not here.
 */
interface Sample {
  host: string
  game: string
  title: string
  description?: string
  /** In the order in which they joined, without the host. */
  joined?: readonly string[]
  /** How many more players have joined. */
  crowd?: number
  /**
   * Becomes desiredMemberCount, which is compared with everybody who has joined, including a host
   * who plays. A host and three others in a group of 5 leave one spot.
   */
  wanted: number
  queued?: readonly string[]
  /** Players who have applied, with their answers. */
  applied?: Readonly<Record<string, readonly string[]>>
  /**
   * An activity with questions becomes private, and one without becomes public. The answers in
   * "applied" belong to the questions by position, so both lists must keep the same order.
   */
  questions?: readonly string[]
  /**
   * The age of the activity. Its first member joins at that same moment.
   */
  hoursAgo: number
  /**
   * Left out for an activity without an end.
   */
  hoursLeft?: number
  /** The host organises the activity, but doesn't play. */
  isHostOut?: true
  way: readonly [type: Activity['joinInstructionType'], value: string]
  /** The decided matches. 0 means that the upper player has won, 1 the lower one. */
  results?: Readonly<Record<string, 0 | 1>>
  /**
   * Uses the same match ids as the results. These matches are marked after all results are in.
   */
  liveMatches?: readonly string[]
  /**
   * Is applied last and overrides anything worked out from the other fields, such as the type, the
   * status or the slug.
   */
  more?: Partial<Activity>
}

/**
 * The const assertion keeps the pair a tuple with the literal 'DISCORD'. Without it, the type
 * would widen to string[] and no longer fit "way".
 */
const discord = (code: string) => ['DISCORD', `https://discord.gg/${code}`] as const

/** The first six are recommended in the feed. */
const samples: readonly Sample[] = [
  {
    host: 'juno_exe',
    game: 'Gloamwood',
    title: 'Night shift by the fire',
    description: 'We keep one tent alive until sunrise. Bring an axe and a joke.',
    joined: ['halvard'],
    wanted: 4,
    hoursAgo: 5,
    hoursLeft: 30,
    way: discord('nightshift'),
  },
  {
    host: 'Tamsin',
    game: 'Dust Quorum',
    title: 'Ranked five, no shouting',
    description: 'Platinum or close. I call, you aim, we all get along.',
    joined: ['Brandt', 'okto_9', 'Sefa'],
    wanted: 5,
    questions: ['What is your rank, honestly?', 'Which map would you ban every time?'],
    applied: { Marrowbone: ['Gold three. On a good day.', 'Ossuary. I have my reasons.'] },
    hoursAgo: 20,
    hoursLeft: 52,
    way: discord('quietfive'),
  },
  {
    host: 'pipsqueak',
    game: 'Pocket Derby',
    title: 'Horn tournament',
    description: 'Eight small cars, eight big horns. Winner picks the next cup. @mirelle has been practising.',
    joined: ['mirelle', 'Brandt', 'Tamsin', 'halvard', 'juno_exe', 'Yukimi_雪見', 'kettle_on'],
    wanted: 8,
    hoursAgo: 70,
    hoursLeft: 120,
    way: discord('bighorns'),
    results: { '0-0': 0, '0-1': 1, '0-2': 0, '0-3': 1, '1-0': 0 },
    liveMatches: ['1-1'],
    more: { activityType: 'TOURNAMENT', slug: 'horn-tournament' },
  },
  {
    host: 'Käthe',
    game: 'Saltmere',
    title: 'Slow boat to the outer isles',
    description: 'No hurry, no spoilers. Just sailing and talking.',
    wanted: 3,
    hoursAgo: 9,
    hoursLeft: 400,
    way: ['OTHER', 'Add me in the game: kaethe.segelt. I am there from nine in the evening.'],
  },
  {
    host: 'halvard',
    game: 'Longnight',
    title: 'Thirty nights without a roof',
    description: 'For people who find comfort suspicious.',
    joined: ['moss-and-mud'],
    wanted: 4,
    questions: ['What is the longest you have lasted?'],
    hoursAgo: 130,
    hoursLeft: 900,
    way: ['IP', 'longnight.halvard.example:25565'],
  },
  {
    host: 'Yukimi_雪見',
    game: 'Driftline 88',
    title: 'Midnight touge, Japanese and English',
    description: 'Tuned or stock, both are welcome. We race until two.',
    joined: ['ねむい猫', '夜更かし隊長', 'Brandt', 'OwlHours', 'カワウソ'],
    wanted: 10,
    hoursAgo: 3,
    hoursLeft: 700,
    way: discord('midnighttouge'),
    more: { showHostStream: true },
  },
  {
    host: 'mirelle',
    game: 'Saltmere',
    title: 'Crew for the drowned cathedral',
    description: 'Three evenings, one wreck, nobody reads ahead. I steer; somebody else has to count the bells.',
    joined: ['Käthe', 'halvard'],
    wanted: 3,
    questions: ['Which evenings can you do?', 'What do you do when the boat sinks?'],
    applied: {
      juno_exe: ['All of them. I have no plans, ever.', 'Go down with it, singing.'],
      'rook-and-rye': ['Tuesday and Thursday, we share one keyboard.', 'Blame the other one.'],
      Übermut: ['Nur am Wochenende, dafür bis spät.', 'Schwimmen. Schnell.'],
    },
    hoursAgo: 30,
    hoursLeft: 72,
    way: discord('drownedbell'),
    more: { slug: 'drowned-cathedral' },
  },
  {
    host: 'mirelle',
    game: 'Emberwake',
    title: 'Orrun, all four of us, no flask',
    description: 'We try until it works or until somebody has to get up early.',
    joined: ['Sefa', 'Tamsin', 'tin_lantern'],
    queued: ['Brandt', 'mild_panic'],
    wanted: 4,
    hoursAgo: 12,
    way: discord('noflask'),
  },
  {
    host: 'mirelle',
    game: 'Pocket Derby',
    title: 'Harbour cup',
    description: 'One evening, one track, boats in the background. I only wave the flag.',
    joined: ['pipsqueak', 'Brandt', 'IlseVanDoorn', 'Sefa'],
    crowd: 7,
    wanted: 16,
    isHostOut: true,
    hoursAgo: 50,
    way: ['OTHER', 'Lobby "harbour", password in the first message of the evening.'],
    results: { '0-1': 0, '0-5': 1 },
    more: { activityType: 'TOURNAMENT', status: 'CLOSED' },
  },
  {
    host: 'okto_9',
    game: 'Emberwake',
    title: 'Viewers bring the flask I refuse to use',
    description: 'Live all evening. Four at a time, the queue moves whenever somebody dies for good.',
    joined: ['Hexel', 'velvetcrash', 'kettle_on'],
    queued: ['half_a_biscuit', 'mirelle', 'Pomme_Rouge'],
    wanted: 4,
    hoursAgo: 2,
    way: discord('noflasknomap'),
    more: { showHostStream: true },
  },
  {
    host: 'Kestrel',
    game: 'Hollow Reach',
    title: 'Kestova Open',
    description: 'Everybody against everybody, one round an evening. Bring patience and a charged pad.',
    crowd: 60,
    wanted: 150,
    isHostOut: true,
    hoursAgo: 200,
    way: ['URL', 'https://kestova.example/open'],
    more: { activityType: 'TOURNAMENT', slug: 'kestova-open' },
  },
  {
    host: 'IlseVanDoorn',
    game: 'Orbital Debt',
    title: 'Convoy to the ring, everybody pays their own fuel',
    joined: ['mirelle'],
    crowd: 10,
    wanted: 24,
    hoursAgo: 40,
    hoursLeft: 8,
    way: discord('fourhundred'),
    more: { showHostStream: true, queueEnabled: false },
  },
  {
    host: 'Brandt',
    game: 'Driftline 88',
    title: 'Rain practice',
    description: 'Two laps slow, eight laps honest.',
    joined: ['pipsqueak', 'mirelle'],
    wanted: 6,
    hoursAgo: 26,
    way: discord('wettarmac'),
  },
  {
    host: 'Jörg_spielt',
    game: 'Gloamwood',
    title: 'Feierabendrunde, gern mit Anfängern',
    description: 'Wir bauen langsam, reden viel und sterben meistens an Hunger.',
    joined: ['Grünspan', 'Kürbiskern'],
    wanted: 6,
    hoursAgo: 60,
    way: discord('feierabend'),
  },
  {
    host: 'señor_fuego',
    game: 'Dust Quorum',
    title: 'Mapas raros, cero presión',
    crowd: 4,
    wanted: 10,
    hoursAgo: 90,
    way: discord('mapasraros'),
  },
  {
    host: 'mirelle',
    game: 'Longnight',
    title: 'New year in the dark',
    description: 'It was cold. We would do it again.',
    joined: ['halvard', 'juno_exe', 'Tamsin'],
    wanted: 4,
    hoursAgo: 900,
    way: ['OTHER', 'Same place as last year.'],
    more: { status: 'ARCHIVED' },
  },
]

/** All members, the host first, in the order in which they joined. */
function membersOf(sample: Sample, activity: number, now: number): Member[] {
  // Runs twice for each sample, once for the member list and once for the bracket. Both runs must
  // give the same members in the same order, or the bracket's entrants would refer to other people
  // than the roster does.
  const { host, joined = [], crowd = 0, queued = [], applied = {}, questions = [], hoursAgo } = sample
  // Everybody named in the sample is kept out of the crowd, so nobody becomes a member twice.
  // 'mirelle' is always among them, so she is a member only where a sample lists her.
  const named = new Set([host, 'mirelle', ...joined, ...queued, ...Object.keys(applied)].map(idOf))
  const strangers = samplePlayerIds.filter((id) => !named.has(id))
  // The title goes to pickSome with the count, so that the draw depends on the sample. The same
  // title has to give the same players again, because of the two runs.
  const entries: Pick<Member, 'userId' | 'status' | 'answers'>[] = [
    ...[...(sample.isHostOut ? [] : [host]), ...joined].map(idOf),
    ...pickSome(strangers, crowd, sample.title),
  ].map((userId) => ({ userId, status: 'JOINED', answers: [] }))
  // Queued players and applicants follow those who have joined. The order decides their member
  // numbers and times below, so a new entry in "joined" moves all of these by one.
  entries.push(
    ...queued.map((name) => ({ userId: idOf(name), status: 'QUEUED' as const, answers: [] })),
    ...Object.entries(applied).map(([name, answers]) => ({
      userId: idOf(name),
      status: 'PENDING' as const,
      answers: answers.map((answer, index) => ({
        questionId: questionId(activity, index),
        prompt: questions[index] ?? '',
        answer,
      })),
    })),
  )
  // Ids count from 1, while the times count from 0 and lie a minute apart: the third entry joins
  // two minutes after the activity was created. The host is always verified, and of the other
  // joined members those at index 1, 4, 7 and so on, which gives a mix of both states.
  return entries.map((entry, index) => ({
    ...entry,
    id: memberId(activity, index + 1),
    activityId: sampleActivityId(activity),
    createdAt: new Date(now - hoursAgo * HOUR_MS + index * MINUTE_MS).toISOString(),
    joinVerified: entry.userId === idOf(host) || (entry.status === 'JOINED' && index % 3 === 1),
  }))
}

/**
 * Without results there is no bracket at all, which is how a tournament that hasn't begun looks.
 * Only joined members become entrants, and their order of joining becomes their seeding.
 */
function bracketOf({ results, liveMatches = [] }: Sample, members: readonly Member[]): Bracket | undefined {
  if (!results) return undefined
  const entrants = members.filter(({ status }) => status === 'JOINED').map(({ id, userId }) => ({ id, userId }))
  let bracket: Bracket = { entrants, winners: {}, liveMatches: [] }
  // Goes through the results in the order in which they are written, so a match must come after
  // those that decide its players: '1-0' stands after the first round.
  for (const [matchId, slot] of Object.entries(results)) {
    // The rounds are worked out again for each result, because every decision can fill a slot in a
    // later match. The result then picks the slot: '0-1': 1 makes the lower player of that match
    // its winner.
    const match = roundsOf(bracket)
      .flat()
      .find(({ id }) => id === matchId)
    bracket = decideMatch(bracket, matchId, match?.slots[slot]?.id ?? '')
  }
  // Live matches come last, since a match in a later round gets its players only from the results
  // before it.
  return liveMatches.reduce((played, matchId) => setMatchLive(played, matchId, true), bracket)
}

/**
 * The index + 1 must stay the same as in sampleActivities, or the members would belong to other
 * activities.
 */
export const sampleMembers = (now: number): Member[] =>
  samples.flatMap((sample, index) => membersOf(sample, index + 1, now))

export const sampleActivities = (now: number): Activity[] =>
  samples.map((sample, index) => {
    const { host, game, title, description = '', questions = [], hoursAgo, hoursLeft } = sample
    const [joinInstructionType, joinInstructionValue] = sample.way
    const number = index + 1
    // An open, standard activity with a queue is the basis, and "more" is spread last to change
    // it. "Horn tournament" becomes a TOURNAMENT in this way.
    return {
      id: sampleActivityId(number),
      hostId: idOf(host),
      externalGameId: findGame(game)?.externalGameId ?? '',
      title,
      description,
      activityType: 'STANDARD',
      status: 'OPEN',
      privacy: questions.length > 0 ? 'PRIVATE' : 'PUBLIC',
      desiredMemberCount: sample.wanted,
      queueEnabled: true,
      showHostStream: false,
      expiresAt: hoursLeft === undefined ? undefined : new Date(now + hoursLeft * HOUR_MS).toISOString(),
      joinInstructionType,
      joinInstructionValue,
      questions: questions.map((prompt, place) => ({ id: questionId(number, place), prompt })),
      createdAt: new Date(now - hoursAgo * HOUR_MS).toISOString(),
      bracket: bracketOf(sample, membersOf(sample, number, now)),
      ...sample.more,
    }
  })
