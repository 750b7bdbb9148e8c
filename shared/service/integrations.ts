import type { CurrentUser } from './account.ts'

/** What players show of their accounts on other platforms, as it comes with a profile. */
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
export type IntegrationKey = keyof IntegrationData

export interface DiscordServer {
  readonly id: string
  readonly name: string
  readonly iconUrl?: string | null
  readonly memberCount?: number | null
  /** Discord's own names, such as "PARTNERED". */
  readonly features?: readonly string[] | null
  readonly inviteUrl?: string | null
}
interface DiscordData {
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
export interface TwitchClip {
  readonly clipId: string
  readonly url: string
  readonly title: string
  readonly thumbnailUrl: string
  readonly viewCount: number
}

export interface YoutubeVideo {
  readonly videoId: string
  readonly title: string
  readonly thumbnailUrl?: string | null
  readonly durationSeconds?: number | null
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
interface SteamData {
  readonly steamUsername: string
  readonly steamAvatarUrl?: string | null
  readonly steamProfileUrl: string
  readonly ownedGames?: readonly (SteamGame & { readonly storeUrl: string })[]
  readonly inventoryItems?: readonly SteamItem[]
}

/** One of the player's games, which the profile may show. */
export interface OwnedSteamGame extends SteamGame {
  readonly gameId: string
  /** The service knows what the player has in this game. */
  readonly inventoryLoaded?: boolean
  readonly inventoryItemCount?: number
}
export interface OwnedSteamItem extends SteamItem {
  readonly inventoryItemId: string
}
/** What the profile shows of Steam is kept entry by entry. */
export type SteamEntry = { readonly steamProfileDataId: string } & (
  | { readonly dataType: 'OWNED_GAME'; readonly gameId: string }
  | { readonly dataType: 'INVENTORY_ITEM'; readonly inventoryItemId: string }
)
export type NewSteamEntry =
  | ({ readonly dataType: 'OWNED_GAME' } & Omit<OwnedSteamGame, 'inventoryLoaded' | 'inventoryItemCount'>)
  | ({ readonly dataType: 'INVENTORY_ITEM' } & OwnedSteamItem)
/** How far the service is with asking Steam for an inventory. */
export interface SteamInventoryStatus {
  readonly state: 'IDLE' | 'IN_PROGRESS' | 'COMPLETED' | 'FAILED'
  readonly itemsFoundSoFar?: number
  readonly failureReason?: 'PRIVATE_INVENTORY' | 'RATE_LIMITED' | 'STEAM_UNAVAILABLE' | null
}

interface XboxData {
  readonly xboxGamertag: string
  readonly xboxGamerpicUrl?: string | null
  readonly xboxGamerscore?: number | null
  /** In Xbox's own words; "Online" means online. */
  readonly presenceState?: string | null
  readonly currentlyPlaying?: string | null
  readonly xboxProfileUrl?: string | null
}

interface MinecraftData {
  readonly minecraftUsername: string
  readonly skinUrl?: string | null
  readonly skinVariant: 'CLASSIC' | 'SLIM'
  readonly capeUrl?: string | null
  readonly showSkin?: boolean
  readonly favoriteServerAddress?: string | null
}

export type CarStyle = 'OCTANE' | 'DOMINUS' | 'FENNEC'
interface EpicGamesData {
  readonly epicDisplayName: string
  readonly epicAccountId: string
  readonly favoriteCarStyle?: CarStyle | null
}

interface RobloxExperience {
  readonly universeId: string
  readonly placeId?: string | null
  readonly name: string
  readonly thumbnailUrl?: string | null
  readonly placeVisits?: number | null
}
interface RobloxBadge {
  readonly badgeId: string
  readonly name: string
  readonly iconUrl?: string | null
  readonly description: string
}
interface RobloxData {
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
interface ItchioData {
  readonly itchioDisplayName: string
  readonly itchioUsername: string
  readonly itchioCoverUrl?: string | null
  readonly itchioUrl?: string | null
  /** Those that the player picked; else all of them show. */
  readonly selectedGames?: readonly ItchioGame[] | null
  readonly publishedGames?: readonly ItchioGame[] | null
}

/** What players let others see of each linked account. Steam has a showcase in its place. */
export interface AccountSettings {
  readonly discord: {
    readonly showProfile: boolean
    readonly suggestConnections?: boolean
    readonly favoriteServerIds?: readonly string[]
    /** Links that let others join, by server. */
    readonly serverInvites?: Readonly<Record<string, string>>
  }
  readonly epicGames: { readonly showProfile: boolean; readonly favoriteCarStyle?: CarStyle | null }
  readonly itchio: {
    readonly showProfile: boolean
    readonly showPublishedGames?: boolean
    readonly selectedGameIds?: readonly string[]
  }
  readonly minecraft: {
    readonly showProfile: boolean
    readonly showSkin?: boolean
    readonly favoriteServerAddress?: string | null
  }
  readonly roblox: {
    readonly showProfile: boolean
    readonly showExperiences?: boolean
    readonly showAvatar?: boolean
  }
  readonly twitch: {
    readonly showProfile: boolean
    readonly showFollowerCount?: boolean
    readonly showSubscriberCount?: boolean
    readonly showUpcomingStreams?: boolean
    readonly showChannelLink?: boolean
  }
  readonly xbox: { readonly showProfile: boolean; readonly showGamerscore?: boolean }
  readonly youtube: {
    readonly showProfile: boolean
    readonly showRecentVideos?: boolean
    readonly selectedPlaylistIds?: readonly string[]
    readonly sharedVideoMode?: 'LATEST_LONG_FORM' | 'PICKED'
    readonly sharedVideoId?: string | null
    readonly sharedVideoOnProfile?: boolean
    readonly showChannelLink?: boolean
    readonly channelTrailerId?: string | null
  }
}

/** What an account offers to choose from, asked of its platform just now. */
export interface AccountOffers {
  readonly discord: { readonly availableServers?: readonly DiscordServer[] }
  readonly itchio: { readonly availableGames?: readonly ItchioGame[] }
  readonly youtube: {
    readonly availableVideos?: readonly YoutubeVideo[]
    readonly availablePlaylists?: readonly YoutubePlaylist[]
  }
}

/** Whether a Minecraft server answers, before it is put on the profile. */
export interface ServerCheck {
  readonly online: boolean
  readonly reason?: 'refused' | 'unresolved' | 'unreachable'
  readonly playersOnline?: number
  readonly playersMax?: number
}

/** A run of a Minecraft server's greeting. The service has resolved the game's own codes. */
export interface GreetingRun {
  readonly text: string
  readonly color?: string | null
  readonly bold?: boolean
  readonly italic?: boolean
  readonly underlined?: boolean
  readonly strikethrough?: boolean
  /** Flickers through random letters. */
  readonly obfuscated?: boolean
}

export interface ServerStatus {
  readonly online: boolean
  readonly playersOnline?: number | null
  readonly playersMax?: number | null
  readonly version?: string | null
  readonly icon?: string | null
  readonly motd?: readonly GreetingRun[]
}

export interface TwitchStatus {
  readonly linked: boolean
  /** The link may also set markers on the player's streams. */
  readonly markersScopeGranted?: boolean
  readonly twitchUsername?: string | null
  /** False when Twitch keeps none of the player's streams. */
  readonly pastBroadcastsAvailable?: boolean | null
  /** The player may record streams, whether Twitch is linked or not. */
  readonly vodImportEnabled?: boolean
}

type AnySettings = AccountSettings[keyof AccountSettings]

export interface IntegrationCalls {
  /** Answers where the player agrees to the link. */
  'GET /api/users/:userId/integrations/:platform/connect': {
    query: { readonly mobile: boolean; readonly desktop?: boolean; readonly reconnect?: boolean }
    answer: { readonly redirectUrl?: string | null }
  }
  /** Answers the player without the link and all that came with it. */
  'DELETE /api/users/:userId/integrations/:platform': { answer: CurrentUser }
  'GET /api/users/:userId/integrations/twitch/status': { answer: TwitchStatus }
  'GET /api/users/:userId/integrations/twitch/clips': { answer: readonly TwitchClip[] }
  'GET /api/users/:userId/integrations/minecraft/server-status': { answer: ServerStatus }

  /** These three speak of the account that the path names. */
  'GET /api/users/:userId/integrations/:platform/profile-data': { answer: AnySettings }
  'PATCH /api/users/:userId/integrations/:platform/profile-data': {
    body: Partial<AnySettings>
  }
  'GET /api/users/:userId/integrations/:platform/profile-data/live': {
    answer: AnySettings & { readonly liveData?: AccountOffers[keyof AccountOffers] }
  }
  /** Whether a channel is on air is for everybody who may see the profile. */
  'GET /api/users/:userId/integrations/twitch/profile-data/live': object
  'POST /api/users/:userId/integrations/minecraft/profile-data/server-check': {
    body: { readonly address: string }
    answer: ServerCheck
  }

  'GET /api/users/:userId/integrations/steam/showcase': { answer: readonly SteamEntry[] }
  'POST /api/users/:userId/integrations/steam/showcase': { body: NewSteamEntry; answer: SteamEntry }
  'PATCH /api/users/:userId/integrations/steam/showcase/order': {
    body: { readonly steamProfileDataIds: readonly string[] }
  }
  'DELETE /api/users/:userId/integrations/steam/showcase/:entryId': object
  'GET /api/users/:userId/integrations/steam/showcase/available/games': { answer: readonly OwnedSteamGame[] }
  'GET /api/users/:userId/integrations/steam/showcase/available/inventory/:appId': {
    answer: readonly OwnedSteamItem[]
  }
  /** The service gathers an inventory by itself, and tells how far it is. */
  'POST /api/users/:userId/integrations/steam/showcase/available/inventory/:appId/fetch': object
  'GET /api/users/:userId/integrations/steam/showcase/available/inventory/:appId/status': {
    answer: SteamInventoryStatus
  }
}
