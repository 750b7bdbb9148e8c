/** What players say in a game. A speech model that is told writes it as it is spelled. */
interface GameWords {
  /** Names in small letters and digits alone. */
  names: readonly string[]
  /**
   * Matches any key that begins with it, where the names need the whole key: "Call of Duty: Black
   * Ops" is found by callofduty, but "Minecraft Dungeons" finds nothing.
   */
  nameStart?: string
  /**
   * Split at commas, so no entry can contain one. Line breaks and indentation are removed later.
   * The most useful words belong first, as the end is what gets cut when the prompt is full.
   */
  words: string
}

/**
 * Searched from the top, and the first match wins. Names must be written the way speechPrompt
 * builds its key, or they never match.
 */
const GAMES: readonly GameWords[] = [
  {
    names: ['valorant'],
    words: `Jett, Sova, Reyna, Raze, Phoenix, Sage, Omen, Viper, Cypher, Killjoy, Breach, Brimstone, Skye, Yoru, Astra,
      KAY/O, Chamber, Neon, Fade, Harbor, Gekko, Deadlock, Iso, Clove, Vyse, Tejo, Waylay, Vandal, Phantom, Operator,
      Sheriff, Ascent, Bind, Haven, Split, Lotus, Icebox, Sunset, Pearl, Abyss, spike, defuse, A site, B site, rotate,
      flank, eco`,
  },
  {
    names: ['counterstrike', 'counterstrike2', 'counterstrikeglobaloffensive', 'cs2', 'csgo'],
    words: `AWP, AK, M4, Deagle, CT, T side, eco, force buy, Dust2, Mirage, Inferno, Nuke, Ancient, Anubis, Vertigo,
      Overpass, Train, smoke, flash, molly, nade, bomb, defuse, A site, B site, long, short, catwalk, rotate, lurk,
      clutch`,
  },
  {
    names: ['fortnite', 'fortnitebattleroyale'],
    words: `Victory Royale, storm, zone, build, edit, box, shield, chug jug, med kit, reboot, knocked, third party, loot,
      POI, high ground`,
  },
  {
    names: ['apexlegends'],
    words: `Bloodhound, Gibraltar, Lifeline, Pathfinder, Wraith, Bangalore, Caustic, Mirage, Octane, Wattson, Crypto,
      Revenant, Loba, Rampart, Horizon, Fuse, Valkyrie, Seer, Ash, Mad Maggie, Newcastle, Vantage, Catalyst, Ballistic,
      Alter, ring, knocked, res, banner, respawn beacon, Kraber, Wingman, Peacekeeper, R-301`,
  },
  {
    names: ['overwatch', 'overwatch2'],
    words: `Ana, Ashe, Baptiste, Bastion, Brigitte, Cassidy, D.Va, Doomfist, Echo, Genji, Hanzo, Illari, Junker Queen,
      Junkrat, Juno, Kiriko, Lifeweaver, Lúcio, Mauga, Mei, Mercy, Moira, Orisa, Pharah, Ramattra, Reaper, Reinhardt,
      Roadhog, Sigma, Sojourn, Sombra, Symmetra, Torbjörn, Tracer, Venture, Widowmaker, Winston, Wrecking Ball, Zarya,
      Zenyatta, ult, nano, payload, overtime`,
  },
  {
    names: ['leagueoflegends'],
    words: `gank, jungle, Baron, dragon, Herald, flash, ignite, inhib, nexus, top, mid, bot, ADC, support, ward, recall,
      teleport, ult, CS`,
  },
  {
    names: ['rocketleague'],
    words: `kickoff, boost, demo, aerial, flip reset, ceiling shot, rotate, save, whiff, bump, double tap, air dribble`,
  },
  {
    names: ['rainbowsixsiege', 'rainbowsixsiegex', 'tomclancysrainbowsixsiege', 'tomclancysrainbowsixsiegex'],
    words: `drone, reinforce, breach, hatch, defuser, plant, roam, rotate, Thermite, Hibana, Ash, Thatcher, Jäger, Bandit,
      Mute, Valkyrie, Mira, Kapkan, Ela`,
  },
  {
    names: ['warzone'],
    nameStart: 'callofduty',
    words: `UAV, killstreak, loadout, Gulag, plates, buy station, self-revive, redeploy, gas, circle, downed, third party`,
  },
  {
    names: ['minecraft', 'minecraftjavaedition', 'minecraftbedrockedition', 'minecraftforwindows'],
    words: `creeper, Nether, End, Ender pearl, enderman, redstone, netherite, elytra, spawner, totem`,
  },
]

/**
 * A name has to be shorter than this, so with its full stop it takes at most 220 characters and
 * leaves at least half of the prompt to the words.
 */
const MAX_NAME_CHARS = 220
/** The model listens to no more. */
const MAX_PROMPT_CHARS = 440

/**
 * Reduces text to printable ASCII. The trademark signs go first, because NFKD would turn ™ into
 * the letters TM. NFKD then splits ú into u and an accent, and the accent is dropped: Lúcio
 * becomes Lucio.
 */
const plainLetters = (text: string) =>
  text
    .replaceAll(/[™®©]/g, '')
    .normalize('NFKD')
    .replaceAll(/[^ -~]/g, '')
    .replaceAll(/\s+/g, ' ')
    .trim()

/** The names and words that may come up in a clip; nothing for a game that nothing is known of. */
export function speechPrompt(gameName = ''): string | undefined {
  // "Counter-Strike 2" becomes counterstrike2, so case, spaces and punctuation don't matter. An
  // empty name gives an empty key, which matches no game.
  const key = gameName.toLowerCase().replaceAll(/[^\p{L}\p{N}]/gu, '')
  const game = GAMES.find(({ names, nameStart }) => names.includes(key) || (nameStart && key.startsWith(nameStart)))
  if (!game) return undefined
  const name = plainLetters(gameName)
  let prompt = name && name.length < MAX_NAME_CHARS ? `${name}.` : ''
  // Stops at the first word that doesn't fit, even if a shorter one follows. At 430 characters, a
  // separator of 2 and a word of 7 still fit with the full stop, 440 in all; a word of 8 ends the
  // loop.
  for (const word of game.words.split(',').map(plainLetters)) {
    const separator = prompt === '' ? '' : prompt.endsWith('.') ? ' ' : ', '
    // One more is for the full stop.
    if (prompt.length + separator.length + word.length + 1 > MAX_PROMPT_CHARS) break
    prompt += separator + word
  }
  // The prompt ends with a full stop here only if no word came after the name.
  return prompt.endsWith('.') ? prompt : `${prompt}.`
}
