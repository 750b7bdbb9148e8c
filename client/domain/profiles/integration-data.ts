/** What players show of their accounts on other platforms, as the service sends it with a profile. */
export interface IntegrationData {
  readonly discord?: DiscordData
  readonly twitch?: TwitchData
  readonly youtube?: YoutubeData
  readonly steam?: SteamData
  readonly xbox?: XboxData
  readonly minecraft?: MinecraftData
  readonly epicGames?: EpicGamesData
  readonly roblox?: RobloxData
  readonly itchio?: ItchioData
}

export const INTEGRATION_KEYS = [
  'discord',
  'twitch',
  'youtube',
  'steam',
  'xbox',
  'minecraft',
  'epicGames',
  'roblox',
  'itchio',
] as const
export type IntegrationKey = (typeof INTEGRATION_KEYS)[number]

export interface DiscordServer {
  readonly id: string
  readonly name: string
  readonly iconUrl?: string | null
  readonly memberCount?: number | null
  /** Discord's own names, such as "PARTNERED". */
  readonly features?: readonly string[] | null
  readonly inviteUrl?: string | null
}
export interface DiscordData {
  readonly discordUsername: string
  readonly discordGlobalName?: string | null
  readonly discordAvatarUrl?: string | null
  readonly favoriteServers?: readonly DiscordServer[]
}

export interface ScheduledStream {
  readonly id: string
  readonly title: string
  readonly startTime: string
  readonly endTime: string
  readonly categoryName?: string | null
  readonly isCanceled: boolean
}
export interface TwitchData {
  /** As it is written in addresses. */
  readonly twitchUsername: string
  readonly twitchDisplayName: string
  readonly twitchAvatarUrl?: string | null
  readonly twitchProfileUrl: string
  readonly isLive: boolean
  readonly streamTitle?: string | null
  readonly streamGame?: string | null
  readonly viewerCount?: number | null
  readonly followerCount?: number | null
  readonly subscriberCount?: number | null
  readonly upcomingStreams?: readonly ScheduledStream[]
}

export interface YoutubeVideo {
  readonly videoId: string
  readonly title: string
  readonly thumbnailUrl?: string | null
  readonly viewCount?: number | null
  readonly publishedAt: string
}
export interface YoutubePlaylist {
  readonly playlistId: string
  readonly title: string
  readonly thumbnailUrl?: string | null
  readonly videoCount?: number | null
}
export interface YoutubeData {
  readonly channelId: string
  readonly channelTitle: string
  readonly customUrl?: string | null
  readonly thumbnailUrl?: string | null
  readonly sharedVideoOnProfile: boolean
  readonly sharedVideo?: YoutubeVideo | null
  readonly sharedVideoMode: 'PICKED' | 'LATEST_LONG_FORM'
  readonly channelTrailer?: YoutubeVideo | null
  readonly recentVideos?: readonly YoutubeVideo[]
  readonly playlists?: readonly YoutubePlaylist[]
}

export interface SteamGame {
  readonly gameName: string
  /** Minutes. */
  readonly playtimeForever: number
  readonly storeUrl: string
  readonly gameHeaderUrl?: string | null
  readonly gameLogoUrl?: string | null
  readonly gameIconUrl?: string | null
}
export interface SteamItem {
  readonly inventoryItemName: string
  readonly inventoryItemType?: string | null
  readonly inventoryItemRarity?: string | null
  readonly inventoryItemDescription?: string | null
  readonly inventoryItemIconUrl: string
}
export interface SteamData {
  readonly steamUsername: string
  readonly steamAvatarUrl?: string | null
  readonly steamProfileUrl: string
  readonly ownedGames?: readonly SteamGame[]
  readonly inventoryItems?: readonly SteamItem[]
}

export interface XboxData {
  readonly xboxGamertag: string
  readonly xboxGamerpicUrl?: string | null
  readonly xboxGamerscore?: number | null
  /** In Xbox's own words; "Online" means online. */
  readonly presenceState?: string | null
  readonly currentlyPlaying?: string | null
  readonly xboxProfileUrl?: string | null
}

export interface MinecraftData {
  readonly minecraftUsername: string
  readonly skinUrl?: string | null
  readonly skinVariant: 'CLASSIC' | 'SLIM'
  readonly capeUrl?: string | null
  readonly showSkin?: boolean
  readonly favoriteServerAddress?: string | null
}

export const CAR_STYLES = ['OCTANE', 'DOMINUS', 'FENNEC'] as const
export type CarStyle = (typeof CAR_STYLES)[number]
export interface EpicGamesData {
  readonly epicDisplayName: string
  readonly epicAccountId: string
  readonly favoriteCarStyle?: CarStyle | null
}

export interface RobloxExperience {
  readonly universeId: string
  readonly placeId?: string | null
  readonly name: string
  readonly thumbnailUrl?: string | null
  readonly placeVisits?: number | null
}
export interface RobloxBadge {
  readonly badgeId: string
  readonly name: string
  readonly iconUrl?: string | null
  readonly description: string
}
export interface RobloxData {
  readonly robloxUsername: string
  readonly robloxDisplayName?: string | null
  readonly robloxAvatarUrl?: string | null
  readonly avatarFullBodyUrl?: string | null
  readonly hasVerifiedBadge: boolean
  readonly robloxProfileUrl?: string | null
  readonly experiences?: readonly RobloxExperience[]
  readonly badges?: readonly RobloxBadge[]
}

export interface ItchioGame {
  readonly gameId: string
  readonly title: string
  readonly coverUrl?: string | null
  readonly url?: string | null
  readonly type?: string | null
  readonly viewsCount?: number | null
  readonly downloadsCount?: number | null
  readonly purchasesCount?: number | null
}
export interface ItchioData {
  readonly itchioDisplayName: string
  readonly itchioUsername: string
  readonly itchioCoverUrl?: string | null
  readonly itchioUrl?: string | null
  /** Those that the player picked; else all of them show. */
  readonly selectedGames?: readonly ItchioGame[] | null
  readonly publishedGames?: readonly ItchioGame[] | null
}
