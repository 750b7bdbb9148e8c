import { createMemory } from '../../../core/session/memory.ts'

// What the cards between the posts know; it outlives them, as they go when the player scrolls on.

/** By the game's id. */
export const gameMemory = createMemory('feed games', { start: () => ({ hasTrailerFailed: false }) })
/** By the channel's name. */
export const streamMemory = createMemory('feed streams', { start: () => ({ isPlaying: false }) })
/** By the item after which the shop stands. */
export const shopMemory = createMemory('feed shop', { start: () => ({ slide: 0 }) })
