const TRUST_SYSTEM = '--use-system-ca'

/**
 * The environment of a Node that trusts whom the system trusts: companies and virus scanners that look into encrypted
 * traffic are known to the system alone. Nodes before 22.15 cannot be told.
 */
export function trustingSystem(env = process.env) {
  if (!process.allowedNodeEnvironmentFlags.has(TRUST_SYSTEM)) return env
  return { ...env, NODE_OPTIONS: [env.NODE_OPTIONS, TRUST_SYSTEM].filter(Boolean).join(' ') }
}
