/**
 * `first` is bundled with this module; `later` holds a loader per file.
 */
export const first = import.meta.glob('./first/*.json', { eager: true, import: 'default' })
export const later = import.meta.glob('./*.json', { import: 'default' })
