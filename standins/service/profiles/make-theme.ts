/*
 * Derives a theme from free text and an optional game. The text is matched against a table of
 * moods, first the player's notes and then the words of the game; if neither fits, chance() picks
 * the hue. The hues become a palette for light or dark mode, and the looks of the mood are laid
 * over the result.
 */
import { chance } from '../data/sample-random.ts'
import type { Game } from '../games/records.ts'
import { colorOf, themeOf } from './palette.ts'
import type { ThemeLooks } from './theme.ts'

interface Mood {
  /**
   * Lower case and separated by single spaces. Only whole words match, which is why boat and boats
   * are both listed.
   */
  words: string
  /** The hues of the page and the accent, in degrees. */
  hues: readonly [number, number]
  looks?: ThemeLooks
}

/**
 * The order matters: when two moods fit equally well, the earlier one wins.
 */
const moods: readonly Mood[] = [
  {
    words: 'sea ocean water boat boats sail harbour harbor tide relaxing blue',
    hues: [205, 172],
    looks: { customFont: 'Source Serif 4' },
  },
  {
    words: 'fire ember lava ash ruins hot orange dragon',
    hues: [14, 24],
    looks: { customFont: 'Cinzel', customAnimation: 'glow-pulse' },
  },
  {
    words: 'space stars moon galaxy money flying cosmic',
    hues: [232, 198],
    looks: { customFont: 'JetBrains Mono', cornerStyle: 'SHARP' },
  },
  { words: 'forest wood woods green moss nature leaves camp', hues: [140, 84], looks: { customFont: 'Manrope' } },
  { words: 'snow ice winter cold frost solitude calm', hues: [208, 190], looks: { customFont: 'DM Sans' } },
  {
    words: 'neon city cyber synth drive racing arcade purple',
    hues: [282, 322],
    looks: { customFont: 'Orbitron', cornerStyle: 'SHARP' },
  },
  { words: 'desert dust sand gold sun western yellow', hues: [36, 45], looks: { customFont: 'DM Sans' } },
  {
    words: 'toys candy cute party pink sweet bubble',
    hues: [330, 340],
    looks: { customFont: 'Bungee', cornerStyle: 'ROUND' },
  },
  {
    words: 'horror blood dark red scary night haunted',
    hues: [350, 2],
    looks: { customFont: 'Pirata One', cornerStyle: 'SHARP' },
  },
  {
    words: 'pixel pixels retro 8bit hacker terminal',
    hues: [150, 130],
    looks: { customFont: 'Silkscreen', cornerStyle: 'SHARP' },
  },
  { words: 'castle knight medieval fantasy magic rpg wizard', hues: [262, 44], looks: { customFont: 'MedievalSharp' } },
]

/**
 * Splits at everything but letters and digits, so "Sci-Fi" gives sci and fi, while 8bit stays
 * whole. Text without either gives an empty list.
 */
const wordsOf = (text: string): readonly string[] => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []

function moodOf(text: string): Mood | undefined {
  const words = wordsOf(text)
  // Counts the mood's words that occur in the text, each once however often it is repeated. "Dark
  // castle at night" scores 2 for the horror mood and 1 for the castle one.
  const fits = ({ words: known }: Mood) => known.split(' ').filter((word) => words.includes(word)).length
  const best = moods.toSorted((a, b) => fits(b) - fits(a))[0]
  // Some mood comes first even when none fits, so a score of 0 has to count as no mood.
  return best && fits(best) > 0 ? best : undefined
}

interface Wishes {
  colorMode: 'LIGHT' | 'DARK'
  notes: string
  game?: Game | undefined
}

/** Makes a theme from a player's words and a game that they like. The same words always give the same theme. */
export function makeTheme({ colorMode, notes, game }: Wishes): ThemeLooks {
  const ofGame = [game?.name, ...(game?.themes ?? []), ...(game?.genres ?? []), ...(game?.tags ?? [])].join(' ')
  // A chance of 0.9 gives the hue 324, and the accent 40 degrees further wraps round to 4.
  const anyHue = Math.floor(chance(notes, game?.name ?? '') * 360)
  const { hues, looks } = moodOf(notes) ?? moodOf(ofGame) ?? { hues: [anyHue, (anyHue + 40) % 360] as const, looks: {} }
  const [hue, accentHue] = hues
  const isDark = colorMode === 'DARK'
  // The last argument runs in opposite directions: from 0.05 for the page to 0.95 for the text in
  // dark mode, and from 0.92 to 0.11 in light mode.
  const palette = isDark
    ? {
        page: colorOf(hue, 0.55, 0.05),
        card: colorOf(hue, 0.42, 0.1),
        text: colorOf(hue, 0.4, 0.95),
        accent: colorOf(accentHue, 0.88, 0.62),
      }
    : {
        page: colorOf(hue, 0.4, 0.92),
        card: colorOf(hue, 0.5, 0.985),
        text: colorOf(hue, 0.45, 0.11),
        accent: colorOf(accentHue, 0.75, 0.33),
      }
  const glow = isDark ? colorOf(accentHue, 0.6, 0.22) : colorOf(accentHue, 0.65, 0.8)
  // Later spreads win, so a mood's cornerStyle or customAnimation replaces the default given
  // first.
  return { cornerStyle: 'SOFT', customAnimation: 'fade-in', ...themeOf(palette, glow), ...looks }
}
