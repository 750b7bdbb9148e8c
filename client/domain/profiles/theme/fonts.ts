import type { ProfileFont } from '../../../../shared/service/profiles.ts'

/** The fonts among which players choose for their profiles and tags, with what stands in until they are there. */
const FONTS: Readonly<Record<ProfileFont, string>> = {
  'Uncut Sans': 'sans-serif',
  'JetBrains Mono': 'monospace',
  Inter: 'sans-serif',
  'Source Serif 4': 'serif',
  'DM Sans': 'sans-serif',
  Manrope: 'sans-serif',
  // No package has it, so players see the other one, unless they have installed it themselves.
  Monocraft: "'JetBrains Mono', monospace",
  Silkscreen: 'monospace',
  Orbitron: 'sans-serif',
  Bungee: 'sans-serif',
  MedievalSharp: 'cursive',
  Cinzel: 'serif',
  'Pirata One': 'cursive',
}
export const DEFAULT_FONT: ProfileFont = 'Uncut Sans'
export const PROFILE_FONTS = Object.keys(FONTS) as readonly ProfileFont[]

/** For CSS. A font that nobody knows is the usual one. */
export function fontStackOf(key: string | null | undefined): string {
  const font = PROFILE_FONTS.find((each) => each === key) ?? DEFAULT_FONT
  return `'${font}', ${FONTS[font]}`
}

/** Each file comes with the first letter that needs it. */
export const loadProfileFonts = () => import('./profile-fonts.css')
