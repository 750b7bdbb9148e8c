/**
 * Holds the data for a Markdown toolbar: what each button puts around the selection, and the text
 * colours by name. A new format needs only another entry, with a label that has its translation.
 */
interface Format {
  readonly icon: string
  /** Under `widgets.markdown`. */
  readonly label: string
  /**
   * With `word` selected in `a word`, `heading1` gives `a # word` and a line break.
   */
  readonly before: string
  /**
   * The caret ends up in front of this, so the player writes on inside the mark.
   */
  readonly after: string
}

export const FORMATS: readonly Format[] = [
  { icon: 'tabler-bold', label: 'bold', before: '**', after: '**' },
  { icon: 'tabler-italic', label: 'italic', before: '*', after: '*' },
  { icon: 'tabler-strikethrough', label: 'strikethrough', before: '~~', after: '~~' },
  { icon: 'tabler-h-1', label: 'heading1', before: '# ', after: '\n' },
  { icon: 'tabler-h-2', label: 'heading2', before: '## ', after: '\n' },
  { icon: 'tabler-h-3', label: 'heading3', before: '### ', after: '\n' },
  { icon: 'tabler-link', label: 'link', before: '[', after: '](url)' },
  { icon: 'tabler-list', label: 'bulletList', before: '- ', after: '\n' },
  { icon: 'tabler-list-numbers', label: 'numberedList', before: '1. ', after: '\n' },
  { icon: 'tabler-code', label: 'inlineCode', before: '`', after: '`' },
  { icon: 'tabler-blockquote', label: 'blockquote', before: '> ', after: '\n' },
]

/**
 * `as const` keeps the names and values as literal types.
 */
export const TEXT_COLORS = {
  red: '#ef4444',
  orange: '#f97316',
  yellow: '#eab308',
  green: '#22c55e',
  blue: '#3b82f6',
  purple: '#a855f7',
  pink: '#ec4899',
  white: '#ffffff',
} as const
