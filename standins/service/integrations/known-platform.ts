import { INTEGRATION_PLATFORMS, type IntegrationPlatform } from '../../../shared/integrations.ts'
import { notFound } from '../http/refusal.ts'

/** The platform that an address names. Epic Games has two names. */
export function knownPlatform(name: string): IntegrationPlatform {
  const platform = INTEGRATION_PLATFORMS.find((each) => each === name.replace('-', ''))
  if (!platform) throw notFound('platform')
  return platform
}
