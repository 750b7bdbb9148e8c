/** The platforms whose accounts players can link to theirs. */
export const INTEGRATION_PLATFORMS = [
  'steam',
  'twitch',
  'discord',
  'epicgames',
  'youtube',
  'itchio',
  'roblox',
  'xbox',
  'minecraft',
] as const
export type IntegrationPlatform = (typeof INTEGRATION_PLATFORMS)[number]
