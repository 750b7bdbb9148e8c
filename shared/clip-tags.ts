/** What staff may mark a clip as, in the order in which screens show it. */
export const CLIP_TAGS = ['FUNNY', 'CRAZY', 'HOT_TOPIC', 'BRANDED'] as const
export type ClipTag = (typeof CLIP_TAGS)[number]
