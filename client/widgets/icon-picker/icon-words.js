// In plain JavaScript, because the compiler would take long to work out the type of such a large file.
import words from '../../../node_modules/@tabler/icons/icons.json' with { type: 'json' }

export const ICON_WORDS = words
