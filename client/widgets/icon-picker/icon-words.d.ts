/** By an icon's name in its package: its category there, then words for what it shows. The build leaves no more of it. */
export const ICON_WORDS: Readonly<Record<string, string>>
