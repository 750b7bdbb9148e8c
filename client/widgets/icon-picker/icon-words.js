// In plain JavaScript: the compiler takes long to work out the type of so large a file.
import words from '../../../node_modules/@tabler/icons/icons.json' with { type: 'json' }

export const ICON_WORDS = words
