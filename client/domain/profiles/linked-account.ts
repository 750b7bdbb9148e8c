/*
 * Finds the name and picture of a linked account in a player's record, whatever the platform calls
 * those fields.
 */
import type { IntegrationKey } from './integration-data.ts'
import type { LinkedProfile } from './profile.ts'

/** What the platforms call the names and pictures of their players, the best name first. */
const FIELDS: Readonly<Record<IntegrationKey, { readonly names: readonly string[]; readonly picture?: string }>> = {
  steam: { names: ['steamUsername'], picture: 'steamAvatarUrl' },
  twitch: { names: ['twitchDisplayName'], picture: 'twitchAvatarUrl' },
  discord: { names: ['discordGlobalName', 'discordUsername'], picture: 'discordAvatarUrl' },
  epicGames: { names: ['epicDisplayName'] },
  itchio: { names: ['itchioDisplayName'], picture: 'itchioCoverUrl' },
  youtube: { names: ['channelTitle'], picture: 'thumbnailUrl' },
  roblox: { names: ['robloxDisplayName'], picture: 'robloxAvatarUrl' },
  xbox: { names: ['xboxGamertag'], picture: 'xboxGamerpicUrl' },
  minecraft: { names: ['minecraftUsername'] },
}

/** Whose account is linked; nothing without one. */
export function linkedAccount(player: object | null | undefined, key: IntegrationKey) {
  // The key makes the name of the record: 'epicGames' reads `epicGamesProfile`. A new integration
  // must follow that pattern and get its row in `FIELDS`.
  const linked = (player as Readonly<Record<string, LinkedProfile | null | undefined>> | null | undefined)?.[
    `${key}Profile`
  ]
  if (!linked) return undefined
  const { names, picture } = FIELDS[key]
  // `find(Boolean)` passes over empty names as well as missing ones: a Discord account with an
  // empty `discordGlobalName` goes by its `discordUsername`. The name can still be undefined for a
  // linked account, and so can the picture, as with Minecraft, which has no picture field.
  return { name: names.map((field) => linked[field]).find(Boolean), picture: picture && linked[picture] }
}
