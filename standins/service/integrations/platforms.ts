/*
 * Defines for each platform which settings an account has, how the account looks to its owner and
 * what visitors get to see. The schemas check changes and also fill in the defaults, so `shown`
 * can count on complete settings. It takes its content from `made-up-content.ts` and leaves out
 * what the owner has switched off. The table at the end is how the other code finds a definition
 * by the platform's name.
 */
import { z } from 'zod'
import { isDiscordInvite, isServerAddress } from '../../../shared/invites-and-servers.ts'
import type {
  AccountOffers,
  AccountSettings,
  IntegrationData,
  IntegrationKey,
} from '../../../shared/service/integrations.ts'
import type { LinkedProfile } from '../../../shared/service/profiles.ts'
import type { Sent } from '../http/router.ts'
import * as madeUp from './made-up-content.ts'
import type { KnownAccount } from './records.ts'
import { showcased, steamSettings } from './steam-showcase.ts'

/**
 * A key without an entry in `AccountSettings` only has to have some object as its settings.
 */
type SettingsOf<Key> = Key extends keyof AccountSettings ? Sent<AccountSettings[Key]> : object

/** A platform whose accounts players can link, and what they can show of them. */
interface Platform<Key extends IntegrationKey, Settings extends z.ZodType> {
  /** The platform's name in records: `twitch` in the integration data, `twitchProfile` beside it. */
  readonly key: Key
  readonly name: string
  /** What the owner can show or hide, with the default values. */
  readonly settings: Settings
  /** The account as its owner sees it. */
  account(known: KnownAccount): LinkedProfile
  /** What visitors see. */
  shown(known: KnownAccount, settings: z.infer<Settings>): Sent<NonNullable<IntegrationData[Key]>>
  /** What the owner can choose from. */
  choices?(known: KnownAccount): Key extends keyof AccountOffers ? Sent<AccountOffers[Key]> : never
  /** The address for the account's link on the profile. If it isn't a web address, clients copy it instead. */
  address(account: Pick<KnownAccount, 'username'>): string
}

/**
 * The form in which other code handles definitions. It no longer knows the exact settings, so
 * callers must pass `shown` what this same definition's schema has parsed.
 */
export type AnyPlatform<Key extends IntegrationKey = IntegrationKey> = Platform<Key, z.ZodType<object>>
/**
 * Checks a definition against its own settings type and then gives it the wider one. The cast is
 * needed because `shown` asks for precise settings, which the wider type can't promise. At run
 * time the object stays as it is.
 */
const platform = <const Key extends IntegrationKey, Settings extends z.ZodType<SettingsOf<Key>>>(
  definition: Platform<Key, Settings>,
) => definition as unknown as AnyPlatform<Key>

/**
 * Each setting has a default, here and in the lists below, so that an account that never stored
 * any can be parsed from an empty object.
 */
const on = z.boolean().default(true)
const off = z.boolean().default(false)
/**
 * At most 100 ids of at most 100 characters. They aren't compared with existing things here;
 * unknown ids simply find nothing when the content is built.
 */
const ids = z.array(z.string().max(100)).max(100).default([])

const discord = platform({
  key: 'discord',
  name: 'Discord',
  settings: z.object({
    showProfile: on,
    suggestConnections: off,
    favoriteServerIds: ids,
    serverInvites: z.record(z.string(), z.string().trim().refine(isDiscordInvite, 'Not a Discord invite')).default({}),
  }),
  account: ({ username, displayName, linkedAt }) => ({
    discordUsername: username,
    discordGlobalName: displayName,
    discordLinkedAt: linkedAt,
  }),
  // Goes through the favorites in the owner's order and drops ids that match no server. An invite
  // is looked up under the server's id and is null if the owner gave none, so an invite for a
  // server that isn't a favorite is never shown.
  shown: (known, { favoriteServerIds, serverInvites }) => ({
    discordUsername: known.username,
    discordGlobalName: known.displayName,
    discordAvatarUrl: known.face,
    favoriteServers: favoriteServerIds.flatMap((id) => {
      const server = madeUp.discordServers(known).find((each) => each.id === id)
      return server ? { ...server, inviteUrl: serverInvites[id] ?? null } : []
    }),
  }),
  // Offers all servers, while visitors only get the favorites.
  choices: (known) => ({ availableServers: madeUp.discordServers(known) }),
  address: ({ username }) => username,
})

const twitch = platform({
  key: 'twitch',
  name: 'Twitch',
  settings: z.object({
    showProfile: on,
    showFollowerCount: on,
    showSubscriberCount: off,
    showUpcomingStreams: on,
    showChannelLink: on,
  }),
  account: ({ username, displayName }) => ({ twitchUsername: username, twitchDisplayName: displayName }),
  // Written as a method, not an arrow function, because it uses `this.address`. It must therefore
  // be called on the definition, as in `definition.shown(…)`, and not be taken off it.
  shown(known, { showFollowerCount, showSubscriberCount, showUpcomingStreams }) {
    const { username, displayName, face, onAir } = known
    // All numbers are fetched, and the switches below decide which ones leave. Those that are off
    // become undefined, so that a hidden count can't be confused with a count of 0.
    const { followerCount, subscriberCount, upcomingStreams } = madeUp.twitchChannel(known)
    return {
      twitchUsername: username,
      twitchDisplayName: displayName,
      twitchAvatarUrl: face,
      twitchProfileUrl: this.address(known),
      isLive: onAir !== undefined,
      streamTitle: onAir?.title,
      streamGame: onAir?.gameName,
      viewerCount: onAir?.viewerCount,
      followerCount: showFollowerCount ? followerCount : undefined,
      subscriberCount: showSubscriberCount ? subscriberCount : undefined,
      upcomingStreams: showUpcomingStreams ? upcomingStreams : undefined,
    }
  },
  address: ({ username }) => `https://www.twitch.tv/${username}`,
})

const youtube = platform({
  key: 'youtube',
  name: 'YouTube',
  settings: z.object({
    showProfile: on,
    showRecentVideos: on,
    selectedPlaylistIds: ids,
    sharedVideoMode: z.enum(['LATEST_LONG_FORM', 'PICKED']).default('LATEST_LONG_FORM'),
    sharedVideoId: z.string().nullable().default(null),
    sharedVideoOnProfile: off,
    showChannelLink: on,
    channelTrailerId: z.string().nullable().default(null),
  }),
  account: ({ username, displayName }) => ({ customUrl: `@${username}`, channelTitle: displayName }),
  shown(known, settings) {
    const { videos, playlists } = madeUp.youtubeChannel(known)
    // Gives null for no id as well as for an id that isn't among this account's videos.
    const find = (id: string | null) => videos.find(({ videoId }) => videoId === id) ?? null
    // Relies on the videos being sorted from new to old. The first one above 60 seconds wins, so a
    // clip of 58 seconds is passed over even if it is newer; null if there are only short ones.
    const latest = videos.find(({ durationSeconds }) => durationSeconds > 60) ?? null
    // The mode decides which shared video counts: a stored `sharedVideoId` has no effect until the
    // mode is `PICKED`. Selected playlists keep the channel's order, not the order in which the
    // owner chose them.
    return {
      channelId: `kestova-${known.username}`,
      channelTitle: known.displayName,
      customUrl: `@${known.username}`,
      thumbnailUrl: known.face,
      sharedVideoMode: settings.sharedVideoMode,
      sharedVideoOnProfile: settings.sharedVideoOnProfile,
      sharedVideo: settings.sharedVideoMode === 'PICKED' ? find(settings.sharedVideoId) : latest,
      channelTrailer: find(settings.channelTrailerId),
      recentVideos: settings.showRecentVideos ? videos : [],
      playlists: playlists.filter(({ playlistId }) => settings.selectedPlaylistIds.includes(playlistId)),
    }
  },
  // Offers everything regardless of the switches, so that an owner can pick a video while the
  // recent ones are hidden.
  choices(known) {
    const { videos, playlists } = madeUp.youtubeChannel(known)
    return { availableVideos: videos, availablePlaylists: playlists }
  },
  address: ({ username }) => `https://www.youtube.com/@${username}`,
})

const steam = platform({
  key: 'steam',
  name: 'Steam',
  settings: steamSettings,
  account: ({ username, linkedAt }) => ({ steamUsername: username, steamLinkedAt: linkedAt }),
  // The showcase is spread last, so its fields would win over those above if they had the same
  // names.
  shown(known, { showcase }) {
    return {
      steamUsername: known.username,
      steamAvatarUrl: known.face,
      steamProfileUrl: this.address(known),
      ...showcased(known, showcase),
    }
  },
  // Encoded, as a name may contain spaces or slashes, which would otherwise break the address.
  address: ({ username }) => `https://steamcommunity.com/id/${encodeURIComponent(username)}`,
})

const xbox = platform({
  key: 'xbox',
  name: 'Xbox',
  settings: z.object({ showProfile: on, showGamerscore: on }),
  account: ({ username }) => ({ xboxGamertag: username }),
  shown(known, { showGamerscore }) {
    // The score is taken out first, because spreading the whole presence would send it even when
    // the owner hides it.
    const { gamerscore, ...presence } = madeUp.xboxPresence(known)
    return {
      xboxGamertag: known.username,
      xboxGamerpicUrl: known.face,
      xboxProfileUrl: this.address(known),
      ...presence,
      xboxGamerscore: showGamerscore ? gamerscore : undefined,
    }
  },
  address: ({ username }) => `https://www.xbox.com/play/user/${encodeURIComponent(username)}`,
})

/**
 * The server address is trimmed before it is checked, so one of only spaces counts as empty. Empty
 * and null both pass and mean that there is no favorite server; anything else must look like a
 * server address. Whether that server answers isn't checked here.
 */
const minecraft = platform({
  key: 'minecraft',
  name: 'Minecraft',
  settings: z.object({
    showProfile: on,
    showSkin: on,
    favoriteServerAddress: z
      .string()
      .trim()
      .refine((address) => !address || isServerAddress(address), 'Not shaped like a server address')
      .nullable()
      .default(''),
  }),
  account: ({ username }) => ({ minecraftUsername: username }),
  // The address goes out as text only. Its status has a route of its own, so a slow or closed
  // server doesn't hold up the profile.
  shown: (known, { showSkin, favoriteServerAddress }) => ({
    minecraftUsername: known.username,
    ...madeUp.minecraftSkin(known),
    showSkin,
    favoriteServerAddress,
  }),
  address: ({ username }) => username,
})

/**
 * The only definition whose key is spelled differently from its name in `platforms`, where it is
 * `epicgames`. Records use the key, addresses and stored accounts the other one.
 */
const epicgames = platform({
  key: 'epicGames',
  name: 'Epic Games',
  settings: z.object({
    showProfile: on,
    favoriteCarStyle: z.enum(['OCTANE', 'DOMINUS', 'FENNEC']).nullable().default(null),
  }),
  account: ({ username }) => ({ epicDisplayName: username }),
  shown: ({ username }, { favoriteCarStyle }) => ({
    epicDisplayName: username,
    epicAccountId: `kestova-${username}`,
    favoriteCarStyle,
  }),
  address: ({ username }) => username,
})

const roblox = platform({
  key: 'roblox',
  name: 'Roblox',
  settings: z.object({ showProfile: on, showExperiences: on, showAvatar: on }),
  account: ({ username, displayName }) => ({ robloxUsername: username, robloxDisplayName: displayName }),
  // Badges are shown whenever the profile is, while the figure and the experiences each have their
  // own switch.
  shown(known, { showExperiences, showAvatar }) {
    const { experiences, badges, figure } = madeUp.robloxPlayer(known)
    return {
      robloxUsername: known.username,
      robloxDisplayName: known.displayName,
      robloxAvatarUrl: known.face,
      hasVerifiedBadge: false,
      robloxProfileUrl: this.address(known),
      badges,
      avatarFullBodyUrl: showAvatar ? figure : undefined,
      experiences: showExperiences ? experiences : undefined,
    }
  },
  address: ({ username }) => `https://www.roblox.com/user.aspx?username=${encodeURIComponent(username)}`,
})

const itchio = platform({
  key: 'itchio',
  name: 'itch.io',
  settings: z.object({ showProfile: on, showPublishedGames: on, selectedGameIds: ids }),
  account: ({ username, displayName }) => ({ itchioUsername: username, itchioDisplayName: displayName }),
  // The two lists are independent: selected games still appear when the published ones are hidden.
  // Selected games come in the order of the full list.
  shown(known, { showPublishedGames, selectedGameIds }) {
    const games = madeUp.itchioGames(known)
    return {
      itchioUsername: known.username,
      itchioDisplayName: known.displayName,
      itchioCoverUrl: known.face,
      itchioUrl: this.address(known),
      selectedGames: games.filter(({ gameId }) => selectedGameIds.includes(gameId)),
      publishedGames: showPublishedGames ? games : [],
    }
  },
  choices: (known) => ({ availableGames: madeUp.itchioGames(known) }),
  address: ({ username }) => `https://${username}.itch.io`,
})

/**
 * These names must be those of `IntegrationPlatform`, as other code looks definitions up with
 * them. A new platform also needs its own lines in `viewsOf`, which names each one.
 */
export const platforms = {
  steam,
  twitch,
  discord,
  epicgames,
  youtube,
  itchio,
  roblox,
  xbox,
  minecraft,
}
