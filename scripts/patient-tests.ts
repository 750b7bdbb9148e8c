import { vi } from 'vitest'

/** How long `waitFor` and `waitUntil` wait. Vitest's one second is too short on a busy machine. */
const PATIENCE_MS = 30_000

/**
 * Each check would move a fake clock on, and so let something late pass. An interval of 0 keeps the clock where it is.
 */
const patiently = (options: Parameters<typeof vi.waitFor>[1] = {}) => ({
  timeout: PATIENCE_MS,
  ...(typeof options === 'number' ? { timeout: options } : options),
  ...(vi.isFakeTimers() && { interval: 0 }),
})

const { waitFor, waitUntil } = vi
vi.waitFor = (check, options) => waitFor(check, patiently(options))
vi.waitUntil = (check, options) => waitUntil(check, patiently(options))
