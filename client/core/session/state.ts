import { computed, ref, shallowRef, watch } from 'vue'
import { isDesktop } from '../build.ts'
import { httpStatusOf } from '../service/http.ts'
import { retryOnceWhenMissing } from '../service/quiet.ts'
import type { AuthenticatedAccount, CurrentUser } from './account.ts'
import { syncAdEmail } from './ad-email.ts'
import { writeSession } from './stored-session.ts'
import { useUsersApi } from './users-api.ts'

/** A token so close to its end counts as expired. */
const EXPIRY_MARGIN_MS = 60_000

interface UserRead {
  found: boolean
  status?: number | undefined
  error?: unknown
  isGone?: boolean
}

/** What is known of the session; the operations around it live in the files beside this one. */
export function createSessionState() {
  const currentUser = ref<CurrentUser>()
  const token = ref('')
  const refreshToken = ref('')
  const tokenExpiry = ref(0)
  const authenticatedAccount = ref<AuthenticatedAccount>()

  const needsUserCreation = ref(false)
  const needsOnboardingCompletion = ref(false)
  const profileCheckFailed = ref(false)

  /**
   * Grows with every sign-out. Whoever waits for an answer compares it with the number of before, and drops the answer
   * if it has grown.
   */
  const authGeneration = ref(0)
  /** A path to which the root view goes next. */
  const pendingRedirect = ref<string | null>(null)
  /** What `initializeAuth` answers from now on. */
  const restored = shallowRef<Promise<boolean>>()

  /** All tokens that this player has had since the sign-in. */
  const ownTokens = new Set<string>()
  watch(token, (next) => (next ? ownTokens.add(next) : ownTokens.clear()), { flush: 'sync' })

  const isAuthenticated = computed(() => token.value !== '')
  /** Only the desktop has guests: there, much works without an account. */
  const isGuest = computed(() => isDesktop() && !isAuthenticated.value)
  const isTokenExpired = () => Date.now() >= tokenExpiry.value - EXPIRY_MARGIN_MS

  /** The sign-in library answers for all tabs of a browser: in another one, somebody else may have signed in since. */
  const isOwnAccount = ({ accountId }: AuthenticatedAccount) =>
    accountId === (authenticatedAccount.value?.accountId ?? accountId)

  const checkOnboardingCompletion = (user: CurrentUser) => {
    needsOnboardingCompletion.value = !user.birthDate
  }

  async function save() {
    await writeSession({
      token: token.value,
      refreshToken: refreshToken.value,
      tokenExpiry: tokenExpiry.value,
      currentUser: currentUser.value,
      authenticatedAccount: authenticatedAccount.value,
    })
    await syncAdEmail(authenticatedAccount.value?.email)
  }

  /**
   * Reads the player's record. A failure doesn't end the session. An account without a player must create one, unless
   * it had one before: then the account was deleted on another machine, and `isGone` is true.
   */
  async function readUser(): Promise<UserRead> {
    const generation = authGeneration.value
    const isCurrent = () => generation === authGeneration.value
    try {
      const { getAuthenticatedUser: read } = useUsersApi()
      const user = await (currentUser.value ? retryOnceWhenMissing(read) : read())
      if (!isCurrent()) return { found: false }
      currentUser.value = user
      needsUserCreation.value = false
      profileCheckFailed.value = false
      checkOnboardingCompletion(user)
      return { found: true }
    } catch (error) {
      const status = httpStatusOf(error)
      if (!isCurrent()) return { found: false }
      const isGone = status === 404 && currentUser.value !== undefined
      needsUserCreation.value = status === 404 && !isGone
      profileCheckFailed.value = status !== 404
      return { found: false, status, error, isGone }
    }
  }

  return {
    currentUser,
    token,
    refreshToken,
    tokenExpiry,
    authenticatedAccount,
    needsUserCreation,
    needsOnboardingCompletion,
    profileCheckFailed,
    authGeneration,
    pendingRedirect,
    restored,
    isOwnToken: (text: string) => ownTokens.has(text),
    isOwnAccount,
    isAuthenticated,
    isGuest,
    isTokenExpired,
    checkOnboardingCompletion,
    save,
    readUser,
  }
}

export type SessionState = ReturnType<typeof createSessionState>
