/*
 * Builds the made-up players that fill the players' table, and the follows among them.
 * Hand-written and generated entries share one short shape, which is turned into whole players by
 * adding the defaults. User ids, account ids, email addresses and tag ids are worked out from the
 * name alone, so other topics can refer to a player by name and get the same id each time.
 * Renaming a sample can therefore change its id, and the table of follows has to be changed with
 * it. The id lists are computed while the module loads; players, accounts and follows are built
 * anew by each call.
 */
import type { PlayerSettings } from '../../../shared/service/account.ts'
import { pickSome } from '../data/sample-random.ts'
import { findGame } from '../games/catalogue.ts'
import { sampleAccountsOf } from '../integrations/samples.ts'
import { newPlayerSettings, type ConsoleRole, type Follow, type Player, type UserTag } from './records.ts'

/**
 * A player in short. What is left out here gets its default in `samplePlayers`, or stays undefined
 * there.
 */
interface Sample {
  /**
   * Has to stay unique once it is reduced to plain letters and digits, because the ids come from
   * that: "okto_9" and "Okto9" would both become "player-okto9".
   */
  name: string
  bio: string
  /**
   * A date such as 1998-05-14, stored as it stands. The age check of the routes doesn't run on
   * samples, so a child can be among them, like the one born in 2015.
   */
  born: string
  /**
   * Only the date. `samplePlayers` adds the same time of day for everybody, 18:20 UTC.
   */
  joined: string
  /**
   * Only the middle of the file's name: "okto" becomes "pictures/face-okto.webp".
   */
  picture?: string
  /**
   * Like `picture`, but without "face-": "derby-1" becomes "pictures/derby-1.webp".
   */
  banner?: string
  /**
   * Written as the routes take it, such as SHE_THEY. The type is a plain string, so a slip isn't
   * noticed here.
   */
  pronouns?: string
  /**
   * What `findGame` looks the game up by. The player stores the id of the game found, or undefined
   * if there is none.
   */
  favorite?: string
  /** How many of `others` and `fans` follow them, or ask to follow. */
  fans?: number
  verified?: boolean
  /**
   * Sets the badge only. What somebody may do in the console comes from `role`, and neither sets
   * the other.
   */
  staff?: boolean
  developer?: boolean
  role?: ConsoleRole
  /**
   * The other two fields are filled in later: the id from the player's name, as in "tag-kestrel",
   * and null for the font.
   */
  tag?: Omit<UserTag, 'userTagId' | 'fontKey'>
  /**
   * Laid over the settings of a new player. `privateAccount` also decides whether the fans follow
   * or only ask to, see `sampleFollows`.
   */
  settings?: Partial<PlayerSettings>
}

/** The first one is who a visitor signs in as without choosing. */
const samples: readonly Sample[] = [
  {
    name: 'mirelle',
    bio: 'I play things at night and press F7 too late. Emberwake, Saltmere, anything with a boat.',
    born: '1998-05-14',
    joined: '2025-03-04',
    picture: 'mirelle',
    banner: 'banner',
    pronouns: 'SHE_HER',
    favorite: 'Saltmere',
    fans: 64,
  },
  {
    name: 'okto_9',
    bio: 'No flask, no map, no plan.',
    born: '1995-11-02',
    joined: '2024-08-19',
    picture: 'okto',
    banner: 'emberwake-2',
    favorite: 'Emberwake',
    fans: 101,
    settings: { showLiveStream: true },
    verified: true,
    tag: { label: 'No flask', colorKey: 'ORANGE', iconKey: 'flame' },
  },
  {
    name: 'Brandt',
    bio: 'Third is just first with patience.',
    born: '2001-02-27',
    joined: '2025-01-11',
    picture: 'brandt',
    banner: 'driftline-2',
    favorite: 'Driftline 88',
    fans: 21,
  },
  {
    name: 'Tamsin',
    bio: 'Loud on voice, quiet on bombsites.',
    born: '1999-09-09',
    joined: '2024-12-01',
    pronouns: 'SHE_THEY',
    banner: 'quorum-1',
    favorite: 'Dust Quorum',
    fans: 38,
  },
  {
    name: 'juno_exe',
    bio: 'Who let the fire go out? Not me. Probably me.',
    born: '2003-07-21',
    joined: '2025-06-30',
    picture: 'juno',
    banner: 'gloamwood-1',
    favorite: 'Gloamwood',
    fans: 9,
  },
  {
    name: 'halvard',
    bio: 'Night 212 and counting.',
    born: '1988-01-03',
    joined: '2024-10-10',
    picture: 'halvard',
    banner: 'longnight-1',
    pronouns: 'HE_HIM',
    favorite: 'Longnight',
    fans: 30,
  },
  {
    name: 'pipsqueak',
    bio: 'Small car. Big horn.',
    born: '2006-04-18',
    joined: '2025-09-01',
    picture: 'pip',
    banner: 'derby-1',
    favorite: 'Pocket Derby',
    fans: 14,
  },
  {
    name: 'IlseVanDoorn',
    bio: 'Freight pilot. Still owes 381 deliveries.',
    born: '1992-12-30',
    joined: '2025-02-14',
    picture: 'ilse',
    banner: 'debt-1',
    favorite: 'Orbital Debt',
    fans: 72,
    settings: { showLiveStream: true },
    verified: true,
  },
  {
    name: 'quietmoth',
    bio: 'Friends only, thanks.',
    born: '2000-10-05',
    joined: '2025-04-22',
    favorite: 'Hollow Reach',
    fans: 60,
    settings: { privateAccount: true, hideFollowerCount: true },
  },
  {
    name: 'rook-and-rye',
    bio: 'Two people, one keyboard.',
    born: '1997-03-17',
    joined: '2025-05-05',
    favorite: 'Hollow Reach',
    fans: 6,
  },
  { name: 'Sefa', bio: '', born: '2002-08-08', joined: '2026-01-20', favorite: 'Emberwake' },
  {
    name: 'little_wren',
    bio: 'My sister set this up.',
    born: '2015-06-01',
    joined: '2026-02-02',
    favorite: 'Pocket Derby',
  },
  {
    name: 'Kestrel',
    bio: 'I work on Kestova. Tell me what broke.',
    born: '1990-02-11',
    joined: '2024-01-08',
    banner: 'reach-1',
    favorite: 'Hollow Reach',
    fans: 58,
    verified: true,
    staff: true,
    role: 'admin',
    tag: { label: 'Staff', colorKey: 'TEAL', iconKey: 'shield' },
  },
  {
    name: 'Käthe',
    bio: 'Spielt abends, schläft morgens. Am liebsten mit Segel.',
    born: '1994-03-28',
    joined: '2025-02-01',
    pronouns: 'SHE_HER',
    banner: 'saltmere-1',
    favorite: 'Saltmere',
    fans: 17,
  },
  {
    name: 'Yukimi_雪見',
    bio: '峠と猫。Night racer, slow typist.',
    born: '1996-12-09',
    joined: '2025-07-07',
    banner: 'driftline-1',
    favorite: 'Driftline 88',
    fans: 83,
    settings: { showLiveStream: true },
    verified: true,
  },
]

/** Kestova's own staff. They don't appear in the samples of players. */
const colleagues: readonly Sample[] = [
  {
    name: 'Ada_Larke',
    bio: 'I write what you read here.',
    born: '1993-08-17',
    joined: '2024-02-12',
    staff: true,
    role: 'media',
  },
  {
    name: 'Nils_counts',
    bio: 'Numbers, mostly.',
    born: '1989-04-04',
    joined: '2024-03-25',
    staff: true,
    role: 'readStats',
    developer: true,
  },
]

/** Players who write the posts and comments in the samples. They can't be chosen on the sign-in page. */
const others = `
  Jörg_spielt MüdeMöwe Grünspan Übermut Schnürsenkel Kürbiskern Zwölfender Bärenhunger
  ねむい猫 夜更かし隊長 さくら餅 こたつむり ゆず胡椒 星屑ランナー カワウソ 三日坊主
  tin_lantern moss-and-mud NineLivesLeft half_a_biscuit saltlamp OwlHours pocket_comet lagspike_lou
  Hexel bramblewick notmymain quiet_riot_7 PaperAnvil second_breakfast driftwood_dan Marrowbone
  velvetcrash tomorrow_maybe Pomme_Rouge Nuée_Grise señor_fuego Ćma_nocna Ærlig_Talt Şimşek
  third_wheel_tom AstraPlim kettle_on mild_panic Vantablanche
`
  .trim()
  .split(/\s+/)

/** Players who follow others, but never post. */
const fans = ['grey', 'amber', 'lunar', 'dusty', 'sleepy', 'velvet', 'silver', 'tiny'].flatMap((kind) =>
  ['moth', 'owl', 'otter', 'fern', 'pebble', 'kite', 'lamp', 'heron'].map((thing) => `${kind}_${thing}`),
)

/** The user id of a sample player, for the samples of other topics. */
export const idOf = (name: string) => `player-${plainNameOf(name)}`

/**
 * Turns a name into plain letters and digits: drops accents, and replaces letters of other scripts by their numbers.
 */
const plainNameOf = (name: string) =>
  name
    .normalize('NFKD')
    .toLowerCase()
    .replaceAll(/[^a-z0-9]/gu, (sign) => (/\p{L}/u.test(sign) ? (sign.codePointAt(0) ?? 0).toString(36) : ''))

/** The sample players who write, like and comment in the samples. */
export const samplePlayerIds: readonly string[] = [...samples.map(({ name }) => name), ...others].map(idOf)

/**
 * The 64 fans, apart from `samplePlayerIds` because they write nothing. Both lists call `idOf`
 * while the module loads, so they have to stand below `plainNameOf`, or loading would throw.
 */
export const sampleFanIds: readonly string[] = fans.map(idOf)

/**
 * Spreads the dates by position, so they are the same on each call. The remainders keep months
 * from 1 to 9, which the fixed 0 before them needs, and days of joining from 10 to 19. Index 23 is
 * born on 1988-06-15 and joins on 2025-06-13.
 */
const otherSamples = (): Sample[] =>
  [...others, ...fans].map((name, index) => ({
    name,
    bio: '',
    born: `${1985 + (index % 20)}-0${1 + (index % 9)}-15`,
    joined: `2025-0${1 + (index % 9)}-1${index % 10}`,
  }))

/** The accounts that can be chosen on the sign-in page. */
export const sampleAccounts = () =>
  [...samples, ...colleagues].map(({ name }) => ({ accountId: accountOf(name), email: emailOf(name) }))

/**
 * `sampleAccounts` and `samplePlayers` both use this, so that an account chosen on the sign-in
 * page leads to its player: "mirelle" gives "email|player-mirelle" in both.
 */
const accountOf = (name: string) => `email|${idOf(name)}`
/**
 * The part before the @ is the plain name: "Käthe" gives "kathe", and "Yukimi_雪見" gives
 * "yukimitt6r63", with each Japanese sign as its number in base 36.
 */
const emailOf = (name: string) => `${plainNameOf(name)}@kestova.example`

/**
 * Only players who can be chosen on the sign-in page get an email. `includes` compares the objects
 * themselves, so the entries have to come from the two lists uncopied; those made by
 * `otherSamples` never match.
 */
export const samplePlayers = (): Player[] =>
  [...samples, ...otherSamples(), ...colleagues].map((sample) => ({
    userId: idOf(sample.name),
    accountId: accountOf(sample.name),
    email: samples.includes(sample) || colleagues.includes(sample) ? emailOf(sample.name) : undefined,
    displayName: sample.name,
    birthDate: sample.born,
    bio: sample.bio,
    pronouns: sample.pronouns,
    locale: 'en-US',
    picture: sample.picture && `pictures/face-${sample.picture}.webp`,
    banner: sample.banner && `pictures/${sample.banner}.webp`,
    createdAt: `${sample.joined}T18:20:00.000Z`,
    staff: sample.staff ?? false,
    consoleRole: sample.role,
    developer: sample.developer ?? false,
    verified: sample.verified ?? false,
    userTag: sample.tag ? { userTagId: `tag-${plainNameOf(sample.name)}`, fontKey: null, ...sample.tag } : null,
    favoriteGame: findGame(sample.favorite)?.externalGameId,
    settings: { ...newPlayerSettings, ...sample.settings },
    integrations: sampleAccountsOf(sample.name),
  }))

/** Who follows whom. Two who follow each other are friends. */
const follows: Readonly<Record<string, readonly string[]>> = {
  mirelle: ['okto_9', 'Brandt', 'Tamsin', 'juno_exe', 'halvard', 'IlseVanDoorn', 'Kestrel', 'Käthe', 'Yukimi_雪見'],
  okto_9: ['mirelle', 'Tamsin'],
  Brandt: ['mirelle', 'pipsqueak', 'okto_9'],
  Tamsin: ['mirelle', 'Brandt', 'okto_9'],
  juno_exe: ['mirelle', 'Tamsin', 'Brandt', 'halvard'],
  halvard: ['mirelle', 'juno_exe'],
  pipsqueak: ['Brandt', 'mirelle', 'okto_9'],
  'rook-and-rye': ['quietmoth', 'mirelle', 'okto_9'],
  Sefa: ['okto_9'],
  Kestrel: ['okto_9', 'IlseVanDoorn'],
}

/**
 * In the written follows, the row gives the month and the column the day: Brandt is in row 2 with
 * okto_9 in column 2, so that follow dates from 2026-03-03. Fans come one a day from 2025-10-01,
 * and days past the month's end roll over: the 101st comes on 2026-01-09. Fans are picked from 109
 * names, so no count should exceed that. Those of a private player get a request id and wait to be
 * accepted, while the written follow from rook-and-rye to quietmoth has none and counts as
 * accepted.
 */
export const sampleFollows = (): Follow[] => [
  ...Object.entries(follows).flatMap(([follower, names], row) =>
    names.map((followed, column) => ({
      followerId: idOf(follower),
      followedId: idOf(followed),
      since: new Date(Date.UTC(2026, row, 1 + column, 19)).toISOString(),
    })),
  ),
  { followerId: idOf('quietmoth'), followedId: idOf('mirelle'), since: '2026-11-02T20:11:00.000Z' },
  {
    followerId: idOf('mirelle'),
    followedId: idOf('quietmoth'),
    since: '2026-12-01T20:11:00.000Z',
    requestId: 'request-1',
  },
  ...samples.flatMap(({ name, fans: count = 0, settings }) =>
    pickSome([...others, ...fans], count, 'fans', name).map((fan, index) => ({
      followerId: idOf(fan),
      followedId: idOf(name),
      since: new Date(Date.UTC(2025, 9, 1 + index, 7 + (index % 12))).toISOString(),
      ...(settings?.privateAccount && { requestId: `request-${plainNameOf(fan)}-${plainNameOf(name)}` }),
    })),
  ),
]
