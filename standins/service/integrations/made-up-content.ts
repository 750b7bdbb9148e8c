/*
 * Makes up what the other platforms would report about an account, from fixed lists and the
 * username. Numbers and choices are drawn with the username as seed, and often a word or title
 * beside it, so the same account gets the same ones each time without anything being stored. Dates
 * are counted from the current day instead and move along with it. Several ids come from positions
 * in the lists, and players' settings refer to some of them, so reordering a list changes what an
 * earlier choice means.
 */
import { chance, pick, pickSome } from '../data/sample-random.ts'
import type { KnownAccount } from './records.ts'

const DAY_MS = 24 * 3_600_000

/** A number in this range that is always the same for the same account. */
const between = (least: number, most: number, ...seed: readonly (string | number)[]) =>
  Math.floor(least + chance(...seed) ** 2 * (most - least))

/**
 * Cuts `now` down to midnight UTC before adding days and hours, so the result stays the same all
 * day. At any time on 10 May, 1 day and hour 19 give 11 May, 19:00 UTC; negative days lie in the
 * past.
 */
const daysFrom = (now: number, days: number, hour = 18) =>
  new Date(Math.floor(now / DAY_MS) * DAY_MS + days * DAY_MS + hour * 3_600_000).toISOString()

/**
 * A null stands for a member count that isn't given. Everything after the count is gathered into
 * `features`, which may be empty.
 */
const servers: readonly [name: string, icon: string, members: number | null, ...features: string[]][] = [
  ['The Drowned Bell', 'saltmere-2', 4180, 'COMMUNITY', 'VERIFIED'],
  ['Ash Choir', 'emberwake-1', 18_240, 'PARTNERED', 'COMMUNITY', 'DISCOVERABLE'],
  ['Wet Tarmac Club', 'driftline-2', 2610, 'COMMUNITY'],
  ['Lantern Row Irregulars', 'gloamwood-1', 912],
  ['Second Vote', 'quorum-2', 7300, 'VERIFIED', 'DISCOVERABLE'],
  ['Four Hundred Deliveries', 'debt-2', 1544, 'COMMUNITY'],
  ['Thumb-sized Grudges', 'derby-1', null],
  ['Polar Desk', 'longnight-1', 356],
]

/**
 * The id is the place in the list, starting at 1: Ash Choir is `server-2`. Owners' favorites and
 * invites are stored under these ids. The invite stays undefined here, as it comes from the
 * owner's settings.
 */
export const discordServers = ({ picture }: KnownAccount) =>
  servers.map(([name, icon, memberCount, ...features], index) => ({
    id: `server-${index + 1}`,
    name,
    iconUrl: picture(icon),
    memberCount,
    features,
    inviteUrl: undefined,
  }))

/**
 * Also used for `currentlyPlaying` on Xbox, which takes just the category.
 */
const streams: readonly [title: string, category: string][] = [
  ['Late shift', 'Saltmere'],
  ['Ranked until somebody cries', 'Dust Quorum'],
  ['Learning the third boss, again', 'Emberwake'],
  ['Rain only', 'Driftline 88'],
  ['Night 213', 'Longnight'],
  ['Viewers bring the wood', 'Gloamwood'],
  ['Paying back the bank', 'Orbital Debt'],
  ['Tiny karts, large feelings', 'Pocket Derby'],
]

/**
 * `between` squares its random share, so low numbers are more common: a share of 0.5 gives 80 +
 * 0.25 × 59,920 = 15,060 followers. The streams lie two days apart, from 19:00 to 22:00 UTC on
 * days 1, 3, 5 and so on after today, and the fourth one, on day 7, is canceled.
 */
export const twitchChannel = ({ username, now }: KnownAccount) => ({
  followerCount: between(80, 60_000, username, 'followers'),
  subscriberCount: between(3, 900, username, 'subscribers'),
  upcomingStreams: pickSome(streams, 6, username).map(([title, categoryName], index) => ({
    id: `stream-${index + 1}`,
    title,
    categoryName,
    startTime: daysFrom(now, 1 + index * 2, 19),
    endTime: daysFrom(now, 1 + index * 2, 22),
    isCanceled: index === 3,
  })),
})

/**
 * Shared by the Twitch clips and the YouTube channel. Some videos last less than a minute, which
 * matters to the choice of the latest long one in `platforms.ts`. New videos belong at the end, as
 * YouTube ids are made from the position.
 */
const videos: readonly [title: string, picture: string, seconds: number][] = [
  ['I finished Emberwake without a flask', 'emberwake-1', 2843],
  ['Saltmere, but I never leave the boat', 'saltmere-1', 1710],
  ['The bell under the sea, explained', 'saltmere-2', 948],
  ['100 laps in the rain', 'driftline-1', 3605],
  ['One corner, nine hours', 'driftline-2', 1322],
  ['How to lose a vote in Dust Quorum', 'quorum-1', 804],
  ['The quietest bombsite in the game', 'quorum-2', 41],
  ['Night 200: we ran out of chairs', 'longnight-1', 2104],
  ['Delivery 381 went fine. Mostly.', 'debt-1', 1190],
  ['Docking with the lights off', 'debt-2', 37],
  ['The smallest crash you will see today', 'derby-1', 58],
  ['Four friends, one match, no wood', 'gloamwood-1', 1975],
  ['What the station was trying to say', 'reach-1', 1512],
  ['Hollow Reach in eleven minutes', 'reach-2', 668],
]

/**
 * The extra seed `clips` separates this choice from the one for the YouTube channel, which uses
 * the username alone.
 */
export const twitchClips = ({ username, picture }: KnownAccount) =>
  pickSome(videos, 8, username, 'clips').map(([title, thumbnail], index) => {
    // Numbered by place in this account's own selection, so the same title can have different clip
    // ids for two players.
    const clipId = `kestova-${username}-${index + 1}`
    return {
      clipId,
      url: `https://www.twitch.tv/${username}/clip/${clipId}`,
      title,
      thumbnailUrl: picture(thumbnail),
      viewCount: between(40, 90_000, username, title, 'clip'),
    }
  })

const playlists = [
  'Whole runs',
  'Short ones for the bus',
  'Things that broke',
  'With friends',
  'Late at night',
  'Guides',
]

/**
 * The video id comes from the position in the full list, not in the selection: the third title is
 * `kestova-003` for every account that has it. A player's stored choice therefore keeps pointing
 * at the same title. Publication dates go back 2, 8, 14 days and so on, so the newest video comes
 * first, and the search for the latest one relies on that.
 */
export const youtubeChannel = ({ username, now, picture }: KnownAccount) => ({
  videos: pickSome(videos, 10, username).map(([title, thumbnail, durationSeconds], index) => ({
    videoId: `kestova-${String(videos.findIndex(([other]) => other === title) + 1).padStart(3, '0')}`,
    title,
    thumbnailUrl: picture(thumbnail),
    durationSeconds,
    viewCount: between(300, 240_000, username, title),
    publishedAt: daysFrom(now, -2 - index * 6),
  })),
  playlists: playlists.map((title, index) => ({
    playlistId: `kestova-list-${index + 1}`,
    title,
    thumbnailUrl: picture(pick(videos, username, title)[1]),
    videoCount: between(4, 60, username, title),
  })),
})

/**
 * Whether somebody is online depends on the username alone, so it doesn't change with time. A game
 * is only named for accounts that are online.
 */
export const xboxPresence = ({ username }: KnownAccount) => {
  const isOnline = chance(username, 'online') < 0.6
  return {
    gamerscore: between(900, 90_000, username, 'score'),
    presenceState: isOnline ? 'Online' : 'Last seen 3h ago',
    currentlyPlaying: isOnline ? pick(streams, username, 'xbox')[1] : undefined,
  }
}

/**
 * The picture and the variant follow from the same draw and must agree, as the two shapes have
 * different arms.
 */
export function minecraftSkin({ username, picture }: KnownAccount) {
  const isSlim = chance(username, 'arms') > 0.5
  return {
    skinUrl: picture(`skin-${isSlim ? 'slim' : 'classic'}`),
    skinVariant: isSlim ? ('SLIM' as const) : ('CLASSIC' as const),
    capeUrl: chance(username, 'cape') < 0.6 ? picture('cape') : null,
  }
}

const experiences: readonly [name: string, picture: string][] = [
  ['Lantern Tycoon', 'gloamwood-1'],
  ['Blade Harbor', 'saltmere-2'],
  ['Obby of Regret', 'derby-1'],
  ['Sell Lemonade to Wizards', 'quorum-2'],
  ['Hide from Grandpa', 'longnight-1'],
]
const badges: readonly [name: string, item: string, description: string][] = [
  ['First Lantern', 'item-lantern', 'Lit one and did not drop it.'],
  ['Harbour Master', 'item-anchor', 'Owned every pier at once.'],
  ['No Regrets', 'item-medal', 'Finished the obby without falling.'],
  ['Lemon Baron', 'item-gem', 'Sold a thousand glasses.'],
  ['Grandpa Never Knew', 'item-mask', 'Stayed hidden for ten rounds.'],
  ['Bell Ringer', 'item-bell', 'You know what you did.'],
]

/**
 * Experiences are a selection for each account, numbered within it, while every account has the
 * whole list of badges.
 */
export const robloxPlayer = ({ username, picture }: KnownAccount) => ({
  figure: picture(`figure-${between(1, 4, username, 'figure')}`),
  experiences: pickSome(experiences, 4, username).map(([name, thumbnail], index) => ({
    universeId: `universe-${index + 1}`,
    placeId: `400${index + 1}`,
    name,
    thumbnailUrl: picture(thumbnail),
    placeVisits: between(400, 3_000_000, username, name),
  })),
  badges: badges.map(([name, item, description], index) => ({
    badgeId: `badge-${index + 1}`,
    name,
    iconUrl: picture(item),
    description,
  })),
})

/**
 * The third entry may be left out, and `itchioGames` then reads it as `Game`.
 */
const smallGames: readonly [title: string, picture: string, type?: string][] = [
  ['Moth Post Office', 'gloamwood-1'],
  ['Ferry to Nowhere Much', 'saltmere-1'],
  ['One Button Opera', 'quorum-1', 'Prototype'],
  ['Snow, But Turn-based', 'longnight-1'],
  ['Tiny Tow Truck', 'derby-1'],
  ['Sounds for Spaceships', 'debt-1', 'Assets'],
]

/**
 * All accounts have the same games with the same ids, so a stored `itch-3` is always One Button
 * Opera. The address turns each run of other characters into one hyphen: `Snow, But Turn-based`
 * becomes `snow-but-turn-based`. Only the first, third and fifth game have purchases.
 */
export const itchioGames = ({ username, picture }: KnownAccount) =>
  smallGames.map(([title, cover, type = 'Game'], index) => ({
    gameId: `itch-${index + 1}`,
    title,
    coverUrl: picture(cover),
    url: `https://${username}.itch.io/${title.toLowerCase().replaceAll(/[^a-z]+/g, '-')}`,
    type,
    viewsCount: between(120, 48_000, username, title, 'views'),
    downloadsCount: between(10, 6000, username, title, 'downloads'),
    purchasesCount: index % 2 === 0 ? between(2, 400, username, title, 'purchases') : 0,
  }))
