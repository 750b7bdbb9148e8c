/*
 * Turns the linked accounts in a player's record into what a profile shows of them. Stored
 * settings may be partial, so they are read through the platform's schema, which fills in the
 * defaults, before anything decides on visibility. `know` gathers the facts about one account, and
 * `viewsOf` hands these to the platform definitions, which build the account for its owner and the
 * content for visitors.
 */
import { INTEGRATION_PLATFORMS, type IntegrationPlatform } from '../../../shared/integrations.ts'
import type { IntegrationKey } from '../../../shared/service/integrations.ts'
import type { Files } from '../media/files.ts'
import type { Player } from '../people/records.ts'
import type { LiveStreams } from '../streams/live-streams.ts'
import { type AnyPlatform, platforms } from './platforms.ts'
import type { KnownAccount, LinkedAccount } from './records.ts'

export type Integrations = ReturnType<typeof createIntegrations>

interface IntegrationsOptions {
  files: Files
  liveStreams: LiveStreams
  now: () => number
}

/** What the player shows of an account, with default values where they haven't chosen. */
export const settingsOf = (account: LinkedAccount, platform: IntegrationPlatform) =>
  platforms[platform].settings.parse(account.settings ?? {}) as Readonly<Record<string, unknown>>

/**
 * Compares with `false`, so an account whose settings have no such value counts as shown.
 */
const showsProfile = (account: LinkedAccount, platform: IntegrationPlatform) =>
  settingsOf(account, platform)['showProfile'] !== false

/**
 * Keeps the order of `INTEGRATION_PLATFORMS` and leaves out platforms without a linked account.
 * Hidden accounts stay in the list with `isShown` false, so callers must check that themselves.
 */
export const accountsOf = ({ integrations }: Pick<Player, 'integrations'>) =>
  INTEGRATION_PLATFORMS.flatMap((platform) => {
    const account = integrations[platform]
    return account ? { platform, account, isShown: showsProfile(account, platform) } : []
  })

/** Undefined if the player hasn't linked such an account, or doesn't show it. */
export function shownSettings({ integrations }: Player, platform: IntegrationPlatform) {
  const account = integrations[platform]
  return account && showsProfile(account, platform) ? settingsOf(account, platform) : undefined
}

/** What the service knows about players' accounts on other platforms, and what they show of them. */
export function createIntegrations({ files, liveStreams, now }: IntegrationsOptions) {
  // The picture and the stream come from the player, the names from the linked account. The result
  // holds the time of the call and the stream of that moment, so it should be made anew for each
  // request.
  function know({ userId, picture }: Player, { username, displayName, linkedAt }: LinkedAccount): KnownAccount {
    const stream = liveStreams.get(userId)
    return {
      username,
      displayName: displayName ?? username,
      linkedAt,
      face: picture ? files.address(picture) : null,
      // Takes the bare name of a picture, without folder or ending: `saltmere-2` becomes the
      // address of `pictures/saltmere-2.webp`.
      picture: (name) => files.address(`pictures/${name}.webp`),
      onAir: stream && { title: stream.streamTitle, gameName: stream.gameName, viewerCount: stream.viewerCount },
      now: now(),
    }
  }

  return {
    know,
    /** The linked accounts for a profile, with names and contents. Visitors only get those that the player shows. */
    viewsOf(player: Player, { isOwner }: { isOwner: boolean }) {
      const accounts = accountsOf(player)
      function viewOf<Key extends IntegrationKey>(definition: AnyPlatform<Key>) {
        // Goes by `key`, as a definition doesn't know its name in `platforms`, and the two can
        // differ: `epicgames` there has the key `epicGames`.
        const found = accounts.find(({ platform }) => platforms[platform].key === definition.key)
        // Without a linked account, both `account` and `content` are undefined below.
        if (!found) return {}
        // The owner gets the account even while it is hidden, but the content depends on `isShown`
        // alone. With `showProfile` off, an owner sees an account without content and a visitor
        // sees neither.
        const known = know(player, found.account)
        return {
          account: found.isShown || isOwner ? definition.account(known) : undefined,
          content: found.isShown ? definition.shown(known, settingsOf(found.account, found.platform)) : undefined,
        }
      }
      // One call for each platform, rather than a loop, lets every result keep the type of its own
      // key.
      const discord = viewOf(platforms.discord)
      const twitch = viewOf(platforms.twitch)
      const youtube = viewOf(platforms.youtube)
      const steam = viewOf(platforms.steam)
      const xbox = viewOf(platforms.xbox)
      const minecraft = viewOf(platforms.minecraft)
      const epicGames = viewOf(platforms.epicgames)
      const roblox = viewOf(platforms.roblox)
      const itchio = viewOf(platforms.itchio)
      return {
        discordProfile: discord.account,
        twitchProfile: twitch.account,
        youtubeProfile: youtube.account,
        steamProfile: steam.account,
        xboxProfile: xbox.account,
        minecraftProfile: minecraft.account,
        epicGamesProfile: epicGames.account,
        robloxProfile: roblox.account,
        itchioProfile: itchio.account,
        integrationData: {
          discord: discord.content,
          twitch: twitch.content,
          youtube: youtube.content,
          steam: steam.content,
          xbox: xbox.content,
          minecraft: minecraft.content,
          epicGames: epicGames.content,
          roblox: roblox.content,
          itchio: itchio.content,
        },
      }
    },
  }
}
