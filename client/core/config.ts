import { isRecord } from '../../shared/is-record.ts'

/** Where this client finds its service; the page's own origin tells, so that one build serves everywhere. */
export interface ClientConfig {
  serviceUrl: string
  /** The identity provider. */
  issuer: string
  clientId: string
  /** The service's name in the tokens that the provider gives out. */
  audience: string
  /** The product's public site, where a browser lands after a desktop sign-in. */
  siteUrl: string
  /** Without it, nothing is counted. */
  analytics?: AnalyticsConfig
  /** Without it, comments offer no GIFs but uploaded ones. */
  gifProvider?: GifProviderConfig
  links: ProductLinks
  /** The public service first. */
  assistants: readonly AssistantAccess[]
}

/** Addresses outside the client. If a deployment doesn't set them, some lead to the site, others are empty. */
export type ProductLinks = Readonly<
  Record<(typeof LINKS)[number] | (typeof OPTIONAL_LINKS)[number] | 'supportEmail' | 'makerEmail', string>
>

/** What an AI assistant must know to connect to the service at this address. */
interface AssistantAccess {
  readonly serviceUrl: string
  readonly clientId: string
}

export interface AnalyticsConfig {
  projectKey: string
  ingestionUrl: string
}

export interface GifProviderConfig {
  /** Of its API, which ends in its version. */
  address: string
  key: string
}

const NAMES = ['serviceUrl', 'issuer', 'clientId', 'audience', 'siteUrl'] as const
const LINKS = ['communityInvite', 'desktopDownload', 'appStore', 'playStore', 'shortLinks'] as const
const OPTIONAL_LINKS = [
  'merchShop',
  'documentation',
  /** Where the program's tests run. */
  'buildRuns',
  'x',
  'instagram',
  'youtube',
  'tiktok',
  'bluesky',
  'linkedin',
  'facebook',
] as const
const SUPPORT_EMAIL = 'support@kestova.localhost'
const MAKER_EMAIL = 'hello@kestova.localhost'

function readLinks(value: unknown, siteUrl: string): ProductLinks {
  const given = Object(value) as Readonly<Record<string, unknown>>
  const read = (name: string, usual: string) => (typeof given[name] === 'string' ? given[name] : usual)
  const links = LINKS.map((name) => [name, read(name, siteUrl)])
  return {
    ...Object.fromEntries(links),
    ...Object.fromEntries(OPTIONAL_LINKS.map((name) => [name, read(name, '')])),
    supportEmail: read('supportEmail', SUPPORT_EMAIL),
    makerEmail: read('makerEmail', MAKER_EMAIL),
  }
}

const isAnalyticsConfig = (value: unknown): value is AnalyticsConfig =>
  isRecord(value) && 'projectKey' in value && 'ingestionUrl' in value

const isAssistantAccess = (value: unknown): value is AssistantAccess =>
  isRecord(value) && typeof value['serviceUrl'] === 'string' && typeof value['clientId'] === 'string'

const isGifProviderConfig = (value: unknown): value is GifProviderConfig =>
  isRecord(value) && typeof value['address'] === 'string' && typeof value['key'] === 'string'

let config: ClientConfig | undefined

export function useConfig(): ClientConfig {
  if (!config) throw new Error('the configuration is not loaded yet')
  return config
}

export function setConfig(values: Readonly<Record<string, unknown>>) {
  const missing = NAMES.filter((name) => typeof values[name] !== 'string')
  if (missing.length > 0) throw new Error(`the configuration lacks ${missing.join(', ')}`)
  const read = (name: (typeof NAMES)[number]) => String(values[name]).replace(/\/+$/, '')
  config = {
    serviceUrl: read('serviceUrl'),
    issuer: read('issuer'),
    clientId: read('clientId'),
    audience: String(values['audience']),
    siteUrl: read('siteUrl'),
    ...(isAnalyticsConfig(values['analytics']) ? { analytics: values['analytics'] } : {}),
    ...(isGifProviderConfig(values['gifProvider']) ? { gifProvider: values['gifProvider'] } : {}),
    links: readLinks(values['links'], read('siteUrl')),
    assistants: Array.isArray(values['assistants']) ? values['assistants'].filter(isAssistantAccess) : [],
  }
}

export async function loadConfig() {
  const response = await fetch('/kestova-config.json')
  if (!response.ok) throw new Error(`the configuration answered ${response.status}`)
  setConfig(await response.json())
}
