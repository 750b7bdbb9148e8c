/*
 * Keeps the one `UserManager` that the browser build signs in and renews with. It is built on the
 * first call, from the configuration as it stands then, and shared by later callers, so there is a
 * single renewal timer per page. Its user lies in `localStorage`, where other tabs find it.
 */
import { UserManager, WebStorageStateStore } from 'oidc-client-ts'
import { useConfig } from '../config.ts'
import { failureText } from '../service/http.ts'
import { returnAddresses, SCOPE } from './provider.ts'

let manager: UserManager | undefined

export function getUserManager(): UserManager {
  manager ??= createUserManager()
  return manager
}

function createUserManager() {
  const { issuer, clientId, audience } = useConfig()
  const { signedIn, signedOut } = returnAddresses()
  // The library starts a silent renewal when it reports the token as expiring, here 120 seconds
  // ahead: a token of 3600 seconds is renewed after about 3480.
  const users = new UserManager({
    authority: issuer,
    client_id: clientId,
    redirect_uri: signedIn,
    silent_redirect_uri: signedIn,
    post_logout_redirect_uri: signedOut,
    response_type: 'code',
    scope: SCOPE,
    extraQueryParams: { audience },
    extraTokenParams: { audience },
    userStore: new WebStorageStateStore({ store: localStorage }),
    automaticSilentRenew: true,
    includeIdTokenInSilentRenew: false,
    accessTokenExpiringNotificationTimeInSeconds: 120,
    silentRequestTimeoutInSeconds: 15,
    requestTimeoutInSeconds: 15,
  })
  users.events.addUserLoaded((user) => console.log('User loaded/renewed:', user.profile.email))
  users.events.addUserUnloaded(() => console.log('User unloaded'))
  users.events.addAccessTokenExpiring(() => console.log('Access token expiring'))
  users.events.addAccessTokenExpired(() => console.log('Access token expired'))
  users.events.addSilentRenewError((failure) => {
    console.error('Silent renew error:', failureText(failure))
    void users.signinSilent().catch(() => {}) // the library asks only once, and its answer may be lost
  })
  return users
}
