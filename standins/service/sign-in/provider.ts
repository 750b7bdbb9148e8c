/*
 * Signs players in over OpenID Connect, in steps that each arrive as a request of their own. The
 * authorize route checks the query, finds the account through the session cookie or the page, and
 * sends the browser back with a code. The client exchanges that code at the token route, and later
 * its refresh tokens. Codes and refresh tokens are kept by grants, while tokens signs and checks
 * the rest. Between showing the page and receiving its form nothing is remembered, so the query is
 * checked both times.
 */
import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { z } from 'zod'
import { Refusal } from '../http/refusal.ts'
import { HANDLED, reply, route, type Handled, type Route } from '../http/router.ts'
import { AUDIENCE, CLIENT_ID, PHONE_SCHEME } from '../settings.ts'
import type { Service } from '../topics.ts'
import type { Account } from './accounts.ts'
import { errorPage, signInPage } from './page.ts'
import type { Grant } from './grants.ts'

/**
 * Announced in the discovery document, and also the filter for what a code may grant. Other scopes
 * are dropped without an error.
 */
const SCOPES = ['openid', 'profile', 'email', 'offline_access']
const SESSION_COOKIE = 'kestova_sign_in'

/**
 * Covers what may be reported back to the client; its ID and redirect address are checked before
 * this. A challenge has 43 characters because that is the length of a SHA-256 hash, 32 bytes, in
 * base64url without padding.
 */
const authorizeRequest = z.object({
  response_type: z.literal('code'),
  state: z.string().min(1),
  scope: z.string().refine((scope) => scope.split(' ').includes('openid'), 'openid is missing'),
  audience: z.literal(AUDIENCE).optional(),
  code_challenge: z.string().regex(/^[\w-]{43}$/),
  code_challenge_method: z.literal('S256'),
  nonce: z.string().optional(),
  prompt: z.string().optional(),
  screen_hint: z.string().optional(),
})

/**
 * Adds the answer to the query that the address may already have. Status 303 makes the browser
 * follow with a GET, also after the posted form.
 */
function goBack(response: ServerResponse, redirectUri: string, answer: Record<string, string>): Handled {
  const target = new URL(redirectUri)
  for (const [key, value] of Object.entries(answer)) target.searchParams.set(key, value)
  response.writeHead(303, { Location: target.href, 'Cache-Control': 'no-store' }).end()
  return HANDLED
}

function sendPage(response: ServerResponse, status: number, html: string): Handled {
  response
    .writeHead(status, {
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-store',
      'Content-Security-Policy': "frame-ancestors 'none'",
    })
    .end(html)
  return HANDLED
}

/** Runs one step of the sign-in page. If it is refused, the browser gets a page instead of JSON. */
function onPage(response: ServerResponse, step: () => Handled): Handled {
  // The step must be synchronous: the rejection of a promise would get past this catch. That is
  // why the form is awaited before onPage is called.
  try {
    return step()
  } catch (error) {
    if (error instanceof Refusal) return sendPage(response, error.status, errorPage(error.message))
    throw error
  }
}

/** OpenID Connect as the clients use it: authorization code with PKCE, rotating refresh tokens, end of session. */
export function signInRoutes(service: Service): Route[] {
  const { accounts, people, tokens, grants, settings } = service
  const address = (path: string) => `${service.url}/identity/${path}`

  const sites = [service.url, service.url.replace('127.0.0.1', 'localhost'), ...settings.siteOrigins]
  const onSites = (...paths: readonly string[]) => sites.flatMap((site) => paths.map((path) => site + path))
  /** The only addresses that browsers are sent back to: the client's own pages. */
  const signInAddresses = new Set([...onSites('/desktop-auth-callback', '/authorize'), `${PHONE_SCHEME}://callback`])
  // A site counts with and without its final slash. The bare one is needed for endSession, which
  // falls back to service.url.
  const signOutAddresses = new Set([...onSites('', '/', '/desktop-auth-signed-out'), `${PHONE_SCHEME}://logout`])

  /** The checked request, or the refusal to send back to the client. Throws if the client or its address is unknown. */
  function readAuthorizeRequest(query: URLSearchParams) {
    // The client and the address come first and throw, because an error may only be sent to an
    // address that is known. Later problems are returned, so that the client hears of them.
    const redirectUri = query.get('redirect_uri') ?? ''
    if (query.get('client_id') !== CLIENT_ID) throw new Refusal(400, 'invalid_client', 'Unknown application')
    if (!signInAddresses.has(redirectUri)) {
      throw new Refusal(400, 'invalid_request', 'This address may not receive a sign-in')
    }
    // Read apart from the schema, so that a request that fails it still gets its state back.
    const state = query.get('state') ?? ''
    const request = authorizeRequest.safeParse(Object.fromEntries(query))
    if (request.success) return { redirectUri, state, request: request.data }
    const [issue] = request.error.issues
    // A scope of "profile" alone gives "scope: openid is missing".
    return { redirectUri, state, problem: `${issue?.path.join('.')}: ${issue?.message}` }
  }

  function createAccount({ hasEmail }: { hasEmail: boolean }): Account {
    // Holds the addresses in use and those that the players' names would give, so a new address
    // can't clash with either.
    const taken = new Set([
      ...accounts.all().map(({ email }) => email),
      ...people.forSignIn().map((player) => newEmailOf(player.displayName)),
    ])
    // Which names look the same takes long to find out, so that comes last.
    const isFree = (name: string) => !taken.has(newEmailOf(name)) && !people.isNameTaken(name)
    let number = 1
    while (!isFree(`Player${number}`)) number++
    const displayName = `Player${number}`
    const email = hasEmail ? newEmailOf(displayName) : undefined
    const account = accounts.put({ accountId: `email|${randomUUID()}`, email })
    // Without this setting the account stays without a player. The page then lists it as "No
    // profile yet", and claimsOf takes the name from the email.
    if (settings.newAccountsHaveProfile)
      people.create(account, { displayName, birthDate: '2000-01-01', locale: 'en-US' })
    return account
  }

  function finish(
    response: ServerResponse,
    account: Account,
    authorize: ReturnType<typeof readAuthorizeRequest>,
  ): Handled {
    const { redirectUri, state, request } = authorize
    // The GET route has already sent such a request back, but a posted form gets this far with it.
    if (!request) {
      return goBack(response, redirectUri, { error: 'invalid_request', error_description: authorize.problem, state })
    }
    // The code remembers the redirect address and the challenge, which takeCode compares at the
    // exchange. A scope of "openid games email" is stored as "openid email".
    const code = grants.giveCode({
      accountId: account.accountId,
      scope: request.scope
        .split(' ')
        .filter((scope) => SCOPES.includes(scope))
        .join(' '),
      redirectUri,
      challenge: request.code_challenge,
      nonce: request.nonce,
    })
    // The cookie is a signed token with an audience of its own, so an access token can't take its
    // place. Both last 30 days: 30 * 24 * 3600 = 2592000 seconds, so change them together.
    const session = tokens.sign({ aud: 'session', sub: account.accountId }, 30 * 24 * 3600)
    response.setHeader(
      'Set-Cookie',
      `${SESSION_COOKIE}=${session}; Path=/identity; HttpOnly; SameSite=Lax; Max-Age=2592000`,
    )
    return goBack(response, redirectUri, { code, state })
  }

  function accountOfBrowser(request: IncomingMessage): Account | undefined {
    const cookie = new RegExp(`${SESSION_COOKIE}=([^;]+)`).exec(request.headers.cookie ?? '')?.[1]
    // tokens.check throws for a cookie that is damaged or expired. No cookie, or an account that
    // is gone, gives undefined as well.
    try {
      return cookie ? accounts.get(tokens.check(cookie, 'session').sub) : undefined
    } catch {
      return undefined // an old cookie: ask again
    }
  }

  // Serves both kinds of grant. The familyId goes on to the next refresh token, so that all tokens
  // of one sign-in can be ended together. Only the exchange of a code brings a nonce.
  function tokenAnswer(grant: Grant, familyId: string, nonce?: string) {
    const account = accounts.get(grant.accountId)
    if (!account) return reply(400, { error: 'invalid_grant', error_description: 'The account is gone' })
    const seconds = settings.tokenSeconds
    // The ID token is meant for the client and the access token for the API, so their audiences
    // differ. A refresh token is added only if offline_access was granted.
    return reply(200, {
      access_token: tokens.signAccess(grant, seconds),
      id_token: tokens.sign({ aud: CLIENT_ID, ...claimsOf(account), ...(nonce && { nonce }) }, seconds),
      ...(grant.scope.includes('offline_access') && { refresh_token: grants.giveRefreshToken(grant, familyId) }),
      token_type: 'Bearer',
      expires_in: seconds,
      scope: grant.scope,
    })
  }

  function claimsOf(account: Account) {
    const player = people.ofAccount(account.accountId)
    return {
      sub: account.accountId,
      email: account.email,
      email_verified: account.email !== undefined,
      name: player?.displayName ?? account.email?.split('@')[0] ?? 'New player',
      ...(player?.picture && { picture: service.files.address(player.picture) }),
      ...(player?.bio && { bio: player.bio }),
    }
  }

  function endSession(response: ServerResponse, returnTo: string | null, state: string | null): Handled {
    // The path must equal the one in finish, or the browser keeps the cookie. As the header is set
    // before the address is checked, a refused address still ends the session.
    response.setHeader('Set-Cookie', `${SESSION_COOKIE}=; Path=/identity; HttpOnly; SameSite=Lax; Max-Age=0`)
    const target = returnTo ?? service.url
    if (!signOutAddresses.has(target)) {
      throw new Refusal(400, 'invalid_request', 'This address may not follow a sign-out')
    }
    return goBack(response, target, state ? { state } : {})
  }

  // The issuer, address(''), ends in a slash. Clients compare it with the iss claim, which comes
  // from the issuer given to createTokens, so the two must agree.
  return [
    route('GET /identity/.well-known/openid-configuration', { access: 'anyone' }, () => ({
      issuer: address(''),
      authorization_endpoint: address('authorize'),
      token_endpoint: address('oauth/token'),
      revocation_endpoint: address('oauth/revoke'),
      userinfo_endpoint: address('userinfo'),
      end_session_endpoint: address('oidc/logout'),
      jwks_uri: address('.well-known/jwks.json'),
      response_types_supported: ['code'],
      response_modes_supported: ['query'],
      grant_types_supported: ['authorization_code', 'refresh_token'],
      code_challenge_methods_supported: ['S256'],
      id_token_signing_alg_values_supported: ['RS256'],
      subject_types_supported: ['public'],
      token_endpoint_auth_methods_supported: ['none'],
      scopes_supported: SCOPES,
    })),
    route('GET /identity/.well-known/jwks.json', { access: 'anyone' }, () => tokens.publicKeys()),

    route('GET /identity/authorize', { access: 'anyone' }, ({ query, request, response }) =>
      onPage(response, () => {
        const authorize = readAuthorizeRequest(query)
        const { redirectUri, state, problem } = authorize
        if (problem)
          return goBack(response, redirectUri, { error: 'invalid_request', error_description: problem, state })
        const known = accountOfBrowser(request)
        // With prompt=none no page may appear, so the client gets a code or login_required at
        // once. Otherwise even a known visitor sees the page, with their account chosen.
        if (query.get('prompt') === 'none') {
          if (known) return finish(response, known, authorize)
          return goBack(response, redirectUri, { error: 'login_required', state })
        }
        const players = accounts.all().map((account) => choiceOf(account, service))
        // A sign-up starts at "New player". Else the browser's last account is chosen, then the
        // first in the list, and "new" if there are none.
        const chosen = query.get('screen_hint') === 'signup' ? undefined : (known ?? players[0])
        return sendPage(response, 200, signInPage({ players, chosen: chosen?.accountId ?? 'new' }))
      }),
    ),
    route('POST /identity/authorize', { access: 'anyone' }, async ({ query, request, response, form }) => {
      const { origin } = request.headers
      const choice = await form()
      return onPage(response, () => {
        // Compares the host with its port, so a form posted from a page on another host is refused
        // with a 403.
        if (origin && new URL(origin).host !== request.headers.host)
          throw new Refusal(403, 'invalid_request', 'Sign in on this page')
        const authorize = readAuthorizeRequest(query)
        if (choice.get('answer') === 'cancel') {
          const { redirectUri, state } = authorize
          return goBack(response, redirectUri, {
            error: 'access_denied',
            error_description: 'The user cancelled',
            state,
          })
        }
        const chosen = String(choice.get('account'))
        // These are the two values that signInPage gives its rows for new players; any other is
        // looked up as an account ID.
        const isNew = chosen === 'new' || chosen === 'new-without-email'
        const account = isNew ? createAccount({ hasEmail: chosen === 'new' }) : accounts.get(chosen)
        if (!account) throw new Refusal(400, 'invalid_request', 'There is no such player')
        return finish(response, account, authorize)
      })
    }),

    route('POST /identity/oauth/token', { access: 'anyone' }, async ({ form, response }) => {
      response.setHeader('Cache-Control', 'no-store')
      const body = await form()
      const field = (name: string) => String(body.get(name) ?? '')
      if (field('client_id') !== CLIENT_ID)
        return reply(401, { error: 'invalid_client', error_description: 'Unknown client' })
      if (field('grant_type') === 'authorization_code') {
        // takeCode uses up the code even if the address or verifier doesn't match, so the client
        // must start a new sign-in after a failure.
        const grant = grants.takeCode(field('code'), field('redirect_uri'), field('code_verifier'))
        if (grant) return tokenAnswer(grant, grant.familyId, grant.nonce)
        return reply(400, { error: 'invalid_grant', error_description: 'The code is not valid' })
      }
      if (field('grant_type') === 'refresh_token') {
        const grant = grants.takeRefreshToken(field('refresh_token'))
        if (grant) return tokenAnswer(grant, grant.familyId)
        return reply(400, { error: 'invalid_grant', error_description: 'The refresh token is not valid' })
      }
      return reply(400, { error: 'unsupported_grant_type', error_description: 'Use a code or a refresh token' })
    }),
    route('POST /identity/oauth/revoke', { access: 'anyone' }, async ({ form }) => {
      // Ends all refresh tokens of the same sign-in. Access tokens already given out stay valid
      // until they expire, as their check doesn't ask grants.
      grants.end(String((await form()).get('token')))
      return reply(200) // also for a token that nobody knows
    }),

    route('GET /identity/userinfo', { access: 'account' }, ({ account }) => {
      // The token can outlive its account, so the account is looked up again.
      const known = accounts.get(account.sub)
      return known ? claimsOf(known) : reply(401, { error: 'invalid_token' })
    }),
    route('GET /identity/v2/logout', { access: 'anyone' }, ({ query, response }) =>
      onPage(response, () => endSession(response, query.get('returnTo'), null)),
    ),
    route('GET /identity/oidc/logout', { access: 'anyone' }, ({ query, response }) =>
      onPage(response, () => endSession(response, query.get('post_logout_redirect_uri'), query.get('state'))),
    ),
  ]
}

/**
 * Lower case makes names that differ only in case share an address, which createAccount relies on
 * to find clashes.
 */
const newEmailOf = (name: string) => `${name.toLowerCase()}@kestova.example`

/**
 * The account's own email is shown only while it has no player; after that the player's details
 * count.
 */
function choiceOf({ accountId, email = 'No email' }: Account, { people, files }: Service) {
  const player = people.ofAccount(accountId)
  if (!player) return { accountId, name: 'No profile yet', detail: email }
  return {
    accountId,
    name: player.displayName,
    detail: player.staff ? 'Kestova staff' : (player.email ?? 'No email'),
    picture: player.picture && files.address(player.picture),
  }
}
