import { useAuthenticationStore } from './auth-store.ts'
import { rememberIntendedRoute } from './sign-in-routes.ts'

/** A guard for what needs an account: false starts the sign-in, which comes back to the route. */
export function useRequireAuth() {
  const session = useAuthenticationStore()
  return (returnRoute?: string): boolean => {
    if (session.isAuthenticated) return true
    if (returnRoute) rememberIntendedRoute(returnRoute)
    void session.loginWithOAuth({ userInitiated: true })
    return false
  }
}
