import type { AccountOffers, AccountSettings, ServerStatus } from '../../../shared/service/integrations.ts'
import { ask } from '../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import type { IntegrationKey } from './integration-data.ts'

export type { AccountSettings } from '../../../shared/service/integrations.ts'

/** Steam has a showcase in place of settings. */
export type AccountWithSettings = keyof AccountSettings

const accountOf = (userId: string, account: AccountWithSettings) => ({
  userId,
  platform: account === 'epicGames' ? 'epic-games' : account,
})

/** Every call but `getServerStatus` fails with what the service said. The service answers for the account that is asked for. */
export const accountsApi = {
  getSettings: <Account extends AccountWithSettings>(userId: string, account: Account) =>
    logged(
      ask('GET /api/users/:userId/integrations/:platform/profile-data', accountOf(userId, account), {
        needs: {},
        timeoutMs: LONG_TIMEOUT_MS,
      }) as Promise<AccountSettings[Account]>,
      'Error reading account settings:',
    ),
  updateSettings: <Account extends AccountWithSettings>(
    userId: string,
    account: Account,
    settings: Partial<AccountSettings[Account]>,
  ) =>
    logged(
      ask('PATCH /api/users/:userId/integrations/:platform/profile-data', {
        ...accountOf(userId, account),
        body: settings,
      }),
      'Error updating account settings:',
    ),
  /** The settings, and what the account has to choose from. */
  getOffers: <Account extends keyof AccountOffers>(userId: string, account: Account) =>
    logged(
      ask('GET /api/users/:userId/integrations/:platform/profile-data/live', accountOf(userId, account), {
        needs: {},
        timeoutMs: LONG_TIMEOUT_MS,
      }) as Promise<AccountSettings[Account] & { readonly liveData?: AccountOffers[Account] }>,
      'Error reading account offers:',
    ),
  checkMinecraftServer: (userId: string, address: string) =>
    logged(
      ask(
        'POST /api/users/:userId/integrations/minecraft/profile-data/server-check',
        { userId, body: { address } },
        { needs: { online: false } },
      ),
      'Error checking Minecraft server:',
    ),
  /** The owner's favourite Minecraft server; null when nobody can tell. */
  getServerStatus: (userId: string): Promise<ServerStatus | null> =>
    ask('GET /api/users/:userId/integrations/minecraft/server-status', { userId }, { needs: { online: false } }).catch(
      () => null,
    ),
}

/** Shows the account's box or hides it; all its other settings stay. */
export async function setAccountVisible(userId: string, account: IntegrationKey, showProfile: boolean) {
  if (account === 'steam') return
  if (account === 'minecraft') {
    await accountsApi.updateSettings(userId, account, { showProfile })
    return
  }
  const settings = await accountsApi.getSettings(userId, account)
  await accountsApi.updateSettings(userId, account, { ...settings, showProfile })
}
