import { isRecord } from '../../../shared/is-record.ts'

/** What a sign-in leaves in an address, and nobody else may see. */
const secretKeys = new Set(['code', 'state', 'session_state', 'access_token', 'id_token', 'refresh_token', 'token'])
const ADDRESS_PROPERTY = /(url|referrer|pathname|path)$/i
const SIGN_IN_PAGE = /\/(authorize|confirm-email)$/

const isSecret = (pair: string) => secretKeys.has((pair.split('=')[0] ?? '').toLowerCase())

const redactQuery = (query: string) =>
  query
    .split('&')
    .map((pair) => (isSecret(pair) ? `${pair.split('=')[0]}=redacted` : pair))
    .join('&')

function redactRoute(route: string): string {
  const [path = '', ...query] = route.split('?')
  return query.length > 0 ? `${path}?${redactQuery(query.join('?'))}` : path
}

export function redactUrl(url: string): string {
  const [address = '', ...rest] = url.split('#')
  if (rest.length === 0) return redactRoute(address)
  const fragment = rest.join('#')
  return `${redactRoute(address)}#${fragment.startsWith('/') ? redactRoute(fragment) : redactQuery(fragment)}`
}

type Properties = Readonly<Record<string, unknown>>

/** Cleans every address among the properties, also in the records that they hold. */
export function redactProperties(properties: Properties, isNested = false): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(properties).map(([name, value]) => {
      if (typeof value === 'string' && ADDRESS_PROPERTY.test(name)) return [name, redactUrl(value)]
      return [name, isRecord(value) && !isNested ? redactProperties(value, true) : value]
    }),
  )
}

/** True while the page's address still carries the answer of a sign-in or of a confirmation mail. */
export function isSignInReturn(url: string): boolean {
  const fragment = url.split('#')[1] ?? ''
  const route = fragment.startsWith('/') ? fragment : (url.split('#')[0] ?? '')
  return SIGN_IN_PAGE.test(route.split('?')[0] ?? '') && redactUrl(url) !== url
}
