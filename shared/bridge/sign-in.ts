import { event, request } from './define.ts'

export interface DesktopTokens {
  accessToken: string
  refreshToken: string
}

/** The request's own fields, such as grant type, code and verifier. */
export type TokenRequestFields = Record<string, string>

export const signIn = {
  /** Opens the provider's page in the system's browser. */
  openExternalAuth: request<(address: string) => void>('oidc:open-external'),
  /** Carries the whole link that came back from the browser. */
  onOidcCallback: event<string>('oidc:callback'),
  /** Carries the client's route that a link asks for. */
  onAppNavigate: event<string>('app:navigate'),
  /** A sign-in link that came before the page was ready; handed out once. */
  drainPendingCallback: request<() => string | undefined>('oidc:drain-pending-callback'),
  /** Answers the token endpoint's JSON; rejects when the endpoint refuses. */
  tokenExchange: request<(tokenUrl: string, body: TokenRequestFields) => unknown>(
    'oidc:token-exchange',
    'tokenUrl',
    'body',
  ),
  storeDesktopTokens: request<(tokens: DesktopTokens) => void>('desktop:store-tokens'),
  /** The tokens kept from an earlier run; the page itself keeps them in memory alone. */
  readDesktopTokens: request<() => DesktopTokens | undefined>('desktop:read-tokens'),
  clearDesktopTokens: request<() => void>('desktop:clear-tokens'),
  /** The service has refused the host's token. The page must renew it and store the new one. */
  onTokensRefused: event('desktop:tokens-refused'),
}
