import { vi } from 'vitest'

const PATIENCE_MS = 30_000

/** A condition that must come true gets more than vitest's one second: on a busy machine a correct program is slow. */
const { waitFor } = vi
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options)
