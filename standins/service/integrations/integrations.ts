import { INTEGRATION_PLATFORMS, type IntegrationPlatform } from '../../../shared/integrations.ts'
import type { IntegrationData } from '../../../shared/service/integrations.ts'
import type { LinkedProfiles } from '../../../shared/service/profiles.ts'
import type { Files } from '../media/files.ts'
import type { Player } from '../people/records.ts'
import type { LiveStreams } from '../streams/live-streams.ts'
import { platforms } from './platforms.ts'
import type { KnownAccount, LinkedAccount } from './records.ts'

export type Integrations = ReturnType<typeof createIntegrations>

interface IntegrationsOptions {
  files: Files
  liveStreams: LiveStreams
  now: () => number
}

/** What the player shows of an account, with the usual choices where they made none. */
export const settingsOf = (account: LinkedAccount, platform: IntegrationPlatform) =>
  platforms[platform].settings.parse(account.settings ?? {}) as Readonly<Record<string, unknown>>

const showsProfile = (account: LinkedAccount, platform: IntegrationPlatform) =>
  settingsOf(account, platform)['showProfile'] !== false

export const accountsOf = ({ integrations }: Pick<Player, 'integrations'>) =>
  INTEGRATION_PLATFORMS.flatMap((platform) => {
    const account = integrations[platform]
    return account ? { platform, account, isShown: showsProfile(account, platform) } : []
  })

/** Nothing for an account that the player doesn't have, or doesn't show. */
export function shownSettings({ integrations }: Player, platform: IntegrationPlatform) {
  const account = integrations[platform]
  return account && showsProfile(account, platform) ? settingsOf(account, platform) : undefined
}

/** What the service knows of players' accounts on other platforms, and what they show of them. */
export function createIntegrations({ files, liveStreams, now }: IntegrationsOptions) {
  function know({ userId, picture }: Player, { username, displayName, linkedAt }: LinkedAccount): KnownAccount {
    const stream = liveStreams.get(userId)
    return {
      username,
      displayName: displayName ?? username,
      linkedAt,
      face: picture ? files.address(picture) : null,
      picture: (name) => files.address(`pictures/${name}.webp`),
      onAir: stream && { title: stream.streamTitle, gameName: stream.gameName, viewerCount: stream.viewerCount },
      now: now(),
    }
  }

  return {
    know,
    /** For a profile: the accounts' names and contents. Visitors learn nothing of those that are not shown. */
    viewsOf(player: Player, { isOwner }: { isOwner: boolean }) {
      const accounts: { -readonly [Name in keyof LinkedProfiles]: LinkedProfiles[Name] } = {}
      const integrationData: Record<string, object> = {}
      for (const { platform, account, isShown } of accountsOf(player)) {
        const definition = platforms[platform]
        const known = know(player, account)
        if (isShown || isOwner) accounts[`${definition.key}Profile`] = definition.account(known)
        if (isShown) integrationData[definition.key] = definition.shown(known, settingsOf(account, platform))
      }
      return { ...accounts, integrationData: integrationData as IntegrationData }
    },
  }
}
