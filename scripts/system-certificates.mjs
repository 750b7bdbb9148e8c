const TRUST_SYSTEM = '--use-system-ca'
export const canTrustSystem = process.allowedNodeEnvironmentFlags.has(TRUST_SYSTEM)

/**
 * An environment in which Node trusts the system's certificates. Companies and virus scanners that inspect encrypted
 * traffic add theirs only there. Node before 22.15 has no such setting.
 */
export function trustingSystem() {
  const { env } = process
  if (!canTrustSystem) return env
  return { ...env, NODE_OPTIONS: [env.NODE_OPTIONS, TRUST_SYSTEM].filter(Boolean).join(' ') }
}
