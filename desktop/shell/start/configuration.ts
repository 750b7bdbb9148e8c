import { z } from 'zod'
import { fileDigest } from '../../files/published-files.ts'

/** Where the host and its pages find everything outside this machine. */
export interface HostConfiguration {
  /** The service's REST API and its event stream. */
  serviceUrl: string
  /** The identity provider, always with a closing slash. */
  issuer: string
  clientId: string
  /** The service's name in the tokens that the provider gives out. */
  audience: string
  /** The product's web site, which also serves the pages that end a sign-in. */
  siteUrl: string
  /** Where the game platform's packages come from. */
  packageServerUrl: string
  /** The folder of the release feed. */
  releaseFeedUrl: string
  /** The public half of the key that signs releases. Without one this program takes no updates. */
  releaseKey?: string
  analytics: { projectKey: string; ingestionUrl: string }
  /** Where players look for GIFs to comment with. */
  gifProvider: { address: string; key: string }
  /** Where past broadcasts are fetched from, for players who have no recording of their own. */
  twitch: { graphqlUrl: string; playlistUrl: string; clientId: string }
  /** A server of our own with the models that recognise sounds. Without it, they come from their publishers. */
  listeningModelUrl: string | undefined
  /** Other origins whose pictures and films pages show, such as those of the GIFs or of the service's own storage. */
  mediaOrigins: readonly string[]
  /** Icons that many programs carry, and that say nothing of the game: the SHA-256 of each, as a PNG. */
  genericIcons: readonly string[]
  /** This program's name at Discord; without one, Discord is told nothing. */
  discordApplicationId: string
  /** The same for the models that write down speech, and the digests of those that differ from the published ones. */
  speechModels: { address: string | undefined; files: SpeechModelFiles }
  /** What an AI assistant must know to connect to the service. */
  assistants: readonly { serviceUrl: string; clientId: string }[]
  /** Addresses that the client links to. Those that are missing lead to the web site. */
  links: Partial<Record<keyof typeof LINKS, string>>
}

const LINKS = {
  supportEmail: 'KESTOVA_SUPPORT_EMAIL',
  communityInvite: 'KESTOVA_COMMUNITY_INVITE',
  desktopDownload: 'KESTOVA_DESKTOP_DOWNLOAD',
  appStore: 'KESTOVA_APP_STORE',
  playStore: 'KESTOVA_PLAY_STORE',
  shortLinks: 'KESTOVA_SHORT_LINKS',
  merchShop: 'KESTOVA_MERCH_SHOP',
  documentation: 'KESTOVA_DOCUMENTATION',
  buildRuns: 'KESTOVA_BUILD_RUNS',
}

/** The path at which a page finds these addresses on its own origin. */
export const CLIENT_CONFIGURATION_PATH = '/kestova-config.json'

const LOCAL_SERVICE = 'http://127.0.0.1:4870'
const LOCAL_CLIENT_ID = 'kestovaLocalPublicClient00000001'
const LOCAL_ASSISTANT_CLIENT_ID = 'kestovaLocalAssistantClient00001'
const LOCAL_ANALYTICS_KEY = 'kestova-local'
const LOCAL_GIF_KEY = 'kestovaLocalGifs000000000000000000000000000000000000000000000001'
/** The one that Twitch's own web player shows to everybody. */
const TWITCH_WEB_CLIENT_ID = 'kimne78kx3ncx6brgo4mv6wki5h1ko'
const LOCAL_AUDIENCE = 'https://api.kestova.localhost'

/** By the model's id. */
const speechModelFiles = z.record(z.string(), fileDigest)
type SpeechModelFiles = z.infer<typeof speechModelFiles>

function readSpeechModels(text = '{}'): SpeechModelFiles {
  try {
    return speechModelFiles.parse(JSON.parse(text))
  } catch (error) {
    throw new Error(`KESTOVA_SPEECH_MODELS does not name models with their digests: ${text}`, { cause: error })
  }
}

const address = z.url({ protocol: /^https?$/ }).transform((url) => url.replace(/\/+$/, ''))

function checkAddress(name: string, text: string): string {
  const { success, data } = address.safeParse(text)
  if (!success) throw new Error(`${name} is not a web address: ${text}`)
  return data
}

const iconDigest = z.hash('sha256').toLowerCase()

function checkIconDigest(text: string): string {
  const { success, data } = iconDigest.safeParse(text)
  if (!success) throw new Error(`KESTOVA_GENERIC_ICONS does not name icons by their SHA-256: ${text}`)
  return data
}

/** The addresses of the environment; without any, those of the local service. */
export function readConfiguration(environment: NodeJS.ProcessEnv): HostConfiguration {
  const read = (name: string, usual: string) => checkAddress(name, environment[name] || usual)
  const readOptional = (name: string) => (environment[name] ? checkAddress(name, environment[name]) : undefined)
  const readList = (name: string) => environment[name]?.split(/[\s,]+/).filter(Boolean) ?? []
  const serviceUrl = read('KESTOVA_SERVICE_URL', LOCAL_SERVICE)
  const releaseKey = environment['KESTOVA_RELEASE_KEY']
  return {
    serviceUrl,
    issuer: `${read('KESTOVA_ISSUER_URL', `${serviceUrl}/identity`)}/`,
    clientId: environment['KESTOVA_CLIENT_ID'] || LOCAL_CLIENT_ID,
    audience: environment['KESTOVA_AUDIENCE'] || LOCAL_AUDIENCE,
    siteUrl: read('KESTOVA_SITE_URL', serviceUrl),
    packageServerUrl: read('KESTOVA_PACKAGE_SERVER_URL', serviceUrl),
    releaseFeedUrl: read('KESTOVA_RELEASE_FEED_URL', `${serviceUrl}/releases`),
    ...(releaseKey && { releaseKey }),
    discordApplicationId: environment['KESTOVA_DISCORD_APPLICATION_ID'] ?? '',
    analytics: {
      projectKey: environment['KESTOVA_ANALYTICS_KEY'] || LOCAL_ANALYTICS_KEY,
      ingestionUrl: read('KESTOVA_ANALYTICS_URL', `${serviceUrl}/analytics`),
    },
    gifProvider: {
      address: read('KESTOVA_GIF_URL', `${serviceUrl}/gifs/api/v1`),
      key: environment['KESTOVA_GIF_KEY'] || LOCAL_GIF_KEY,
    },
    twitch: {
      graphqlUrl: read('KESTOVA_TWITCH_GRAPHQL_URL', 'https://gql.twitch.tv'),
      playlistUrl: read('KESTOVA_TWITCH_PLAYLIST_URL', 'https://usher.ttvnw.net'),
      clientId: environment['KESTOVA_TWITCH_CLIENT_ID'] || TWITCH_WEB_CLIENT_ID,
    },
    listeningModelUrl: readOptional('KESTOVA_LISTENING_MODEL_URL'),
    mediaOrigins: readList('KESTOVA_MEDIA_ORIGINS').map((origin) => checkAddress('KESTOVA_MEDIA_ORIGINS', origin)),
    genericIcons: readList('KESTOVA_GENERIC_ICONS').map(checkIconDigest),
    speechModels: {
      address: readOptional('KESTOVA_SPEECH_MODEL_URL'),
      files: readSpeechModels(environment['KESTOVA_SPEECH_MODELS']),
    },
    assistants: [{ serviceUrl, clientId: environment['KESTOVA_ASSISTANT_CLIENT_ID'] || LOCAL_ASSISTANT_CLIENT_ID }],
    links: Object.fromEntries(
      Object.entries(LINKS).flatMap(([link, name]) => (environment[name] ? [[link, environment[name]]] : [])),
    ),
  }
}

/** Where the sign-in provider gives out tokens, and ends them. */
export const tokenEndpointsOf = ({ issuer }: HostConfiguration) => [`${issuer}oauth/token`, `${issuer}oauth/revoke`]

/** The video players that pages embed, with the films and pictures that they load. */
const VIDEO_PLAYERS = [
  'youtube-nocookie.com',
  'youtube.com',
  'googlevideo.com',
  'ytimg.com',
  'twitch.tv',
  'twitchcdn.net',
  'ttvnw.net',
  'jtvnw.net',
].map((domain) => `https://*.${domain}`)

/** The pictures of accounts that players link to their profiles. */
const PLATFORM_PICTURES = [
  'cdn.discordapp.com',
  'yt3.ggpht.com',
  'yt3.googleusercontent.com',
  '*.steamstatic.com',
  'media.steampowered.com',
  'images-eds-ssl.xboxlive.com',
  'textures.minecraft.net',
  '*.rbxcdn.com',
  'img.itch.zone',
].map((host) => `https://${host}`)

/** Where stores and their catalogue keep the pictures and trailers of games; Steam's come from `PLATFORM_PICTURES`. */
const GAME_MEDIA = [
  'steamcdn-a.akamaihd.net',
  'cdn1.epicgames.com',
  'cdn2.unrealengine.com',
  'assets.nintendo.com',
  'store-images.s-microsoft.com',
  'image.api.playstation.com',
  'images.igdb.com',
].map((host) => `https://${host}`)

/** All that pages may reach outside this machine. */
export const allowedOriginsOf = (configuration: HostConfiguration): readonly string[] => {
  const { serviceUrl, issuer, siteUrl, gifProvider, mediaOrigins } = configuration
  const own = [serviceUrl, issuer, siteUrl, gifProvider.address, ...mediaOrigins]
  return [...new Set(own.map((url) => new URL(url).origin)), ...VIDEO_PLAYERS, ...PLATFORM_PICTURES, ...GAME_MEDIA]
}
