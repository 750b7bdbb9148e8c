/** Accounts are deleted one by one with everything that belongs to them, which takes long. */
export const DELETION_MS = 310_000
/** For uploads and downloads of videos, sounds and other files over slow connections. */
export const TRANSFER_MS = 15 * 60_000
