/** Of the text of one caption, in characters. */
export const MAX_CAPTION_LENGTH = 120
