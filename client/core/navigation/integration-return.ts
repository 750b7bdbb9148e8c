import type { LocationQuery } from 'vue-router'
import { INTEGRATION_PLATFORMS, type IntegrationPlatform } from '../../../shared/integrations.ts'

/** Where the service sends a player back to after linking an account. */
export const INTEGRATION_RETURN_PATH = '/integrations/returned'
/** Carries the query of that return inside the client. */
export const INTEGRATION_RETURNED = 'kestova:integration-returned'

export interface IntegrationReturn {
  platform: IntegrationPlatform
  connected: boolean
  error: string | undefined
  /** The other player who has linked that account. */
  linkedUsername: string | undefined
}

const parameterOf = (platform: string) => `${platform}_connected`
const SNAKE_CASE = /^[a-z]+(?:_[a-z]+)*$/

export function splitTarget(target: string): { path: string; query: string } {
  const at = target.indexOf('?')
  return at < 0 ? { path: target, query: '' } : { path: target.slice(0, at), query: target.slice(at + 1) }
}

const textOf = (value: LocationQuery[string] | undefined) => (typeof value === 'string' ? value : undefined)

export function readIntegrationReturn(query: LocationQuery): IntegrationReturn | undefined {
  const platform = INTEGRATION_PLATFORMS.find((each) => typeof query[parameterOf(each)] === 'string')
  if (!platform) return undefined
  return {
    platform,
    connected: query[parameterOf(platform)] === 'true',
    error: textOf(query['error']),
    linkedUsername: textOf(query['linkedUsername']),
  }
}

/** The address without what the return added to it. */
export function withoutIntegrationReturn(query: LocationQuery): LocationQuery {
  const added = new Set([...INTEGRATION_PLATFORMS.map(parameterOf), 'error', 'linkedUsername'])
  return Object.fromEntries(Object.entries(query).filter(([name]) => !added.has(name)))
}

/** The text for an error code of the service, where there is one. */
export function integrationErrorKey(area: string, code: string, exists: (key: string) => boolean): string | undefined {
  if (!SNAKE_CASE.test(code)) return undefined
  const name = code.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())
  const key = `toast.${area}.errors.${name}`
  return exists(key) ? key : undefined
}
