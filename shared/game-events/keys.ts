/** Games spell the same key in many ways; all comparisons are made on this form. */
export const normaliseKey = (text: string) => text.toLowerCase().replaceAll(/[^a-z0-9]/g, '')

/** The same for a key with its feature or category in front, written with a slash. */
export const normalisePath = (path: string) => path.split('/').map(normaliseKey).join('/')
