import type { ProfileFont } from '../../../../shared/service/profiles.ts'

/** The fonts among which players choose for their profiles and tags, with what stands in for letters that they lack. */
const FONTS: Readonly<Record<ProfileFont, string>> = {
  'Uncut Sans': 'system-ui, sans-serif',
  'JetBrains Mono': 'monospace',
  Inter: 'system-ui, sans-serif',
  'Source Serif 4': 'Georgia, serif',
  'DM Sans': 'system-ui, sans-serif',
  Manrope: 'system-ui, sans-serif',
  // No package has it, so players see the other one, unless they have installed it themselves.
  Monocraft: "'JetBrains Mono', monospace",
  Silkscreen: "'JetBrains Mono', monospace",
  Orbitron: 'system-ui, sans-serif',
  Bungee: 'system-ui, sans-serif',
  MedievalSharp: "'Cinzel', serif",
  Cinzel: "'Times New Roman', serif",
  'Pirata One': "'MedievalSharp', serif",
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
