/** Whole accounts and what hangs on them go one by one. */
export const DELETION_MS = 310_000
/** Films, sounds and other files, over slow lines. */
export const TRANSFER_MS = 15 * 60_000
