import { createMemory } from '../../../core/session/memory.ts'

// The state of cards between the posts. It is kept here, because cards are removed when the player scrolls on.

/** By the game's id. */
export const gameMemory = createMemory('feed games', { start: () => ({ hasTrailerFailed: false }) })
/** By the channel's name. */
export const streamMemory = createMemory('feed streams', { start: () => ({ isPlaying: false }) })
/** By the key of the feed item above the shop. */
export const shopMemory = createMemory('feed shop', { start: () => ({ slide: 0 }) })
