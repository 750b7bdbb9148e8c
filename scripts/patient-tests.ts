import { vi } from 'vitest'

/** A condition that must come true gets more than vitest's one second: on a busy machine a correct program is slow. */
const PATIENCE_MS = 30_000

/** A fake clock would move on with each look at the condition, and what is due too late would pass: it stands still. */
const patiently = (options: Parameters<typeof vi.waitFor>[1] = {}) => ({
  timeout: PATIENCE_MS,
  ...(typeof options === 'number' ? { timeout: options } : options),
  ...(vi.isFakeTimers() && { interval: 0 }),
})

const { waitFor, waitUntil } = vi
vi.waitFor = (check, options) => waitFor(check, patiently(options))
vi.waitUntil = (check, options) => waitUntil(check, patiently(options))
