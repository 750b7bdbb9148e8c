/*
 * Builds, once when the module is loaded, a full set of invented account data for one player.
 * Small factories take a number and a few facts and fill in the rest: the number gives the id and,
 * through `picture`, a drawing made in memory, so no image has to be fetched. Dates count from the
 * moment of loading, which puts the streams in the future and the videos in the past. Some entries
 * have null for a picture or a type, so the set holds both forms of such fields.
 */
import type { IntegrationData } from '../../domain/profiles/integration-data.ts'

const HOUR_MS = 3_600_000
/**
 * Rounds up to a full hour in UTC: at 14:20, `inHours(20)` gets 34.33, which becomes 35, so 11:00
 * on the next day. Negative hours lead into the past and are rounded up as well.
 */
const inHours = (hours: number) => new Date(Math.ceil(Date.now() / HOUR_MS + hours) * HOUR_MS).toISOString()

/** A picture of hills and an evening sky, different for every number. */
function picture(number: number, width = 320, height = 180): string {
  // Steps of 67 degrees keep neighbouring numbers apart in colour: 5 gives 335, and 6 gives 402 -
  // 360 = 42. Since 67 and 360 share no divisor, a hue only comes back after 360 numbers.
  const hue = (number * 67) % 360
  // Steps 0 to 2 lead from the farthest hill to the nearest: each one is lower, darker and 24
  // degrees further in hue.
  const hill = (step: number) => {
    // SVG measures from the top, so a larger value is lower: at a height of 180, the three hills
    // begin at 81, 113.4 and 145.8.
    const top = height * (0.45 + 0.18 * step)
    // The remainder keeps the peak inside the width: for number 1, step 1 gives 80 percent, so 256
    // of 320, and step 2 gives 123, which becomes 23 percent.
    const peak = (width * ((number * 37 + step * 43) % 100)) / 100
    // Goes up the left edge, over a peak that is a fifth of the height above the edges, and down
    // the right edge; `z` closes the shape along the bottom.
    return `<path d="M0 ${height}V${top}L${peak} ${top - height * 0.2}L${width} ${top}V${height}z" fill="hsl(${hue + step * 24} 45% ${34 - step * 12}%)"/>`
  }
  const sky = `<path d="M0 0h${width}v${height}H0z" fill="hsl(${hue} 60% 62%)"/>`
  // SVG paints later shapes over earlier ones, so the sky must come first and the nearest hill
  // last.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${sky}${hill(0)}${hill(1)}${hill(2)}</svg>`
  // The drawing contains percent signs, quotes and angle brackets, which must be escaped in a data
  // address.
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`
}

/**
 * `hours` counts from now to the start, and the end comes three hours later. A cancelled stream
 * keeps both times.
 */
const stream = (id: number, title: string, categoryName: string, hours: number, isCanceled = false) => ({
  id: `${id}`,
  title,
  categoryName,
  startTime: inHours(hours),
  endTime: inHours(hours + 3),
  isCanceled,
})

/**
 * Each id is 90 hours older than the one before, so video 6 is about 22 and a half days old.
 * Rising ids therefore run from new to old.
 */
const video = (id: number, title: string, viewCount: number) => ({
  videoId: `video-${id}`,
  title,
  viewCount,
  thumbnailUrl: picture(id),
  publishedAt: inHours(-90 * id),
})

/**
 * An id divisible by 3 gives a server without an icon; among the samples, that is server 3.
 */
const server = (id: number, name: string, memberCount: number, features: readonly string[]) => ({
  id: `${id}`,
  name,
  memberCount,
  features,
  iconUrl: id % 3 === 0 ? null : picture(id, 64, 64),
  inviteUrl: `https://discord.gg/sample${id}`,
})

const steamGame = (id: number, gameName: string, playtimeForever: number) => ({
  gameName,
  playtimeForever,
  storeUrl: `https://store.steampowered.com/app/${id}`,
  gameHeaderUrl: id === 3 ? null : picture(id, 460, 215),
})

const itchioGame = (id: number, title: string, viewsCount: number, downloadsCount: number) => ({
  gameId: `${id}`,
  title,
  viewsCount,
  downloadsCount,
  coverUrl: picture(id, 315, 250),
  url: `https://mirelle.itch.io/${id}`,
  type: id === 2 ? 'Tool' : null,
})

/** The content of a player who has linked all accounts. */
export const sampleAccounts: IntegrationData = {
  discord: {
    discordUsername: 'mirelle.exe',
    discordGlobalName: 'Mirelle',
    favoriteServers: [
      server(1, 'The Drowned Bell', 48_210, ['COMMUNITY', 'VERIFIED', 'NEWS']),
      server(2, 'Saltmere Sailing Club', 1204, ['COMMUNITY', 'DISCOVERABLE']),
      server(3, 'Late shift', 37, []),
      server(4, 'Hollow Reach official', 391_877, ['PARTNERED', 'VERIFIED', 'COMMUNITY']),
      server(5, 'Pixel cartographers', 812, ['COMMUNITY']),
    ],
  },
  twitch: {
    twitchUsername: 'mirelle_plays',
    twitchDisplayName: 'Mirelle',
    twitchProfileUrl: 'https://www.twitch.tv/mirelle_plays',
    isLive: false,
    followerCount: 12_431,
    subscriberCount: 208,
    upcomingStreams: [
      stream(1, 'Saltmere without a map, night two', 'Saltmere', 20),
      stream(2, 'Viewer races', 'Cinder Derby', 68, true),
      stream(3, 'First look at the Gloamwood update, with everyone who can stay awake', 'Gloamwood', 92),
      stream(4, 'Quiet evening', 'Just Chatting', 140),
    ],
  },
  youtube: {
    channelId: 'UCsample',
    channelTitle: 'Mirelle plays at night',
    customUrl: '@mirelleplays',
    sharedVideoOnProfile: true,
    sharedVideoMode: 'PICKED',
    sharedVideo: video(1, 'I crossed Saltmere without a boat', 184_220),
    channelTrailer: video(2, 'What happens here after midnight', 9310),
    recentVideos: [
      video(1, 'I crossed Saltmere without a boat', 184_220),
      video(3, 'Every bell in Hollow Reach, in one breath', 23_904),
      video(4, 'Runs without a flask: the last one, I promise', 7122),
      video(5, 'Gloamwood with four idiots and a tent', 51_007),
      video(6, 'A short one', 802),
    ],
    playlists: ['Runs without a flask', 'Games with a boat', 'Shorts'].map((title, index) => ({
      playlistId: `list-${index}`,
      title,
      thumbnailUrl: picture(index + 7),
      videoCount: index * 12,
    })),
  },
  steam: {
    steamUsername: 'mirelle',
    steamProfileUrl: 'https://steamcommunity.com/id/mirelle',
    ownedGames: [
      steamGame(1, 'Emberwake', 7512),
      steamGame(2, 'Saltmere', 12_744),
      steamGame(3, 'Quorum', 59),
      steamGame(4, 'Hollow Reach: The Complete Chronicle', 3301),
      steamGame(5, 'Cinder Derby', 940),
      steamGame(6, 'Tidebreaker', 2210),
      steamGame(7, 'Okto', 610),
    ],
    inventoryItems: ['Lantern of the third watch', 'Rusted bell', 'Kart wheel', 'Salt crown'].map((name, index) => ({
      inventoryItemName: name,
      inventoryItemType: index === 1 ? null : 'Charm',
      inventoryItemRarity: 'Rare',
      inventoryItemDescription: 'Found after midnight.',
      inventoryItemIconUrl: picture(index + 11, 96, 96),
    })),
  },
  xbox: {
    xboxGamertag: 'Mirelle#4410',
    xboxGamerscore: 48_215,
    presenceState: 'Online',
    currentlyPlaying: 'Cinder Derby',
    xboxProfileUrl: 'https://www.xbox.com/play/user/Mirelle',
  },
  minecraft: {
    minecraftUsername: 'mirelle_mc',
    skinVariant: 'SLIM',
    favoriteServerAddress: 'play.saltmere.example',
  },
  epicGames: { epicDisplayName: 'Mirelle', epicAccountId: 'sample', favoriteCarStyle: 'OCTANE' },
  roblox: {
    robloxUsername: 'mirelle_builds',
    robloxDisplayName: 'Mirelle',
    avatarFullBodyUrl: picture(4, 300, 400),
    hasVerifiedBadge: true,
    robloxProfileUrl: 'https://www.roblox.com/users/1/profile',
    experiences: ['Lighthouse keeper', 'Boat school', 'The long pier'].map((name, index) => ({
      universeId: `${index}`,
      placeId: index === 2 ? null : `${index + 1}`,
      name,
      thumbnailUrl: index === 1 ? null : picture(index + 20, 64, 64),
      placeVisits: Math.round(1_204_339 / 40 ** index),
    })),
    badges: ['First light', 'Storm watch', 'A hundred boats', 'Night shift', 'Found the cat', 'Rope master'].map(
      (name, index) => ({
        badgeId: `${index}`,
        name,
        iconUrl: index === 3 ? null : picture(index + 30, 96, 96),
        description: `For keepers of the light, number ${index + 1}.`,
      }),
    ),
  },
  itchio: {
    itchioDisplayName: 'Mirelle',
    itchioUsername: 'mirelle',
    itchioCoverUrl: picture(9, 200, 200),
    itchioUrl: 'https://mirelle.itch.io',
    publishedGames: [
      itchioGame(1, 'A boat in a bottle', 12_304, 1820),
      itchioGame(2, 'Tide tables', 940, 0),
      itchioGame(3, 'Lantern, lantern', 310, 42),
    ],
  },
}
