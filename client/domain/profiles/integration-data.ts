import type { CarStyle, IntegrationKey } from '../../../shared/service/integrations.ts'

export type * from '../../../shared/service/integrations.ts'

export const INTEGRATION_KEYS: readonly IntegrationKey[] = [
  'discord',
  'twitch',
  'youtube',
  'steam',
  'xbox',
  'minecraft',
  'epicGames',
  'roblox',
  'itchio',
]

export const CAR_STYLES: readonly CarStyle[] = ['OCTANE', 'DOMINUS', 'FENNEC']
