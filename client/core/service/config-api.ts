/*
 * Reads the service's settings and feature flags without the player's token. The empty `needs`
 * name no field, so callers must check for themselves what they use.
 */
import type { AppConfigKey } from '../../../shared/service/config.ts'
import { ask } from './ask.ts'
import { logged } from './quiet.ts'

export type { AppConfigEntry, AppConfigKey } from '../../../shared/service/config.ts'

export const getAppConfigData = (key: AppConfigKey) =>
  logged(ask('GET /api/config/:key', { key }, { asGuest: true, needs: {} }), 'Failed to fetch app config data:')

export const getFeatureFlags = () => ask('GET /api/config/features', {}, { asGuest: true, needs: {} })
