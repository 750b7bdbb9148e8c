/**
 * By icon name: the icon's category in the package, then words that describe it. The build keeps only these parts of
 * the package's file.
 */
export const ICON_WORDS: Readonly<Record<string, string>>
