/** Of the service's own sounds, in the order in which libraries show them. */
export const SOUND_CATEGORIES = ['MEME', 'HYPE', 'IMPACT', 'UI', 'OTHER'] as const
export type SoundCategory = (typeof SOUND_CATEGORIES)[number]
