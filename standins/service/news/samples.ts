/**
 * Holds the fixed news from which the weekly digests are put together. A digest takes the game
 * news whose `game` is among the player's games and whose title passes a draw for that week, then
 * adds the general news whatever they play. The texts reach the client unchanged, while links and
 * picture addresses are derived from them.
 */
export interface NewsItem {
  /** The game's name. */
  game: string
  /**
   * Also serves as a key: the link, the article's id and the weekly draw all depend on it, so a
   * new wording changes all three. Runs of other characters than letters and digits become one
   * hyphen: “Horns now have feelings” ends its link with `horns-now-have-feelings`. Two titles
   * that differ in punctuation alone would share a link.
   */
  title: string
  summary: string
  /**
   * Passed on to the client as it is, for game news.
   */
  source: 'STEAM' | 'IGDB' | 'NEWSDATA'
  /**
   * A file name without folder or extension: `saltmere-1` becomes `pictures/saltmere-1.webp`.
   * Without it, the image address is null.
   */
  picture?: string
}

/** News about the made-up games. Each week's digest uses others. */
export const gameNews: readonly NewsItem[] = [
  {
    game: 'Saltmere',
    title: 'Patch 1.9 lets you name your boat, and other sailors read it',
    summary:
      'The harbour master now takes up to twenty letters, checks them against the register, and paints them on by hand. Three quests that ended in a calm have been given wind, and the bell at the northern buoy rings again.',
    source: 'STEAM',
    picture: 'saltmere-1',
  },
  {
    game: 'Saltmere',
    title: 'Nebel über Saltmere: Entwickler erklären das neue Wetter',
    summary: 'Warum der Nebel jetzt von See kommt, und was das für alle bedeutet, die ohne Karte segeln.',
    source: 'NEWSDATA',
  },
  {
    game: 'Emberwake',
    title: 'Orrun gets a second phase, and an apology',
    summary:
      'The studio admits that the old fight ended too early for players who brought a flask. The new one begins where you thought it was over. Those who beat him before keep their ember.',
    source: 'STEAM',
    picture: 'emberwake-2',
  },
  {
    game: 'Emberwake',
    title: 'Speedrunners finish Emberwake without lighting a single fire',
    summary: 'Fifty-one minutes in the dark. The community has named the route “Cold Breakfast”.',
    source: 'NEWSDATA',
  },
  {
    game: 'Driftline 88',
    title: 'Night league opens on Friday with a wet track and eight strangers',
    summary:
      'Entry is free for everybody who has finished a lap without touching the wall. The winner’s ghost stays on the leaderboard until the next rain.',
    source: 'IGDB',
    picture: 'driftline-2',
  },
  {
    game: 'Driftline 88',
    title: '峠コース「青霧」が来週追加',
    summary: '開発チームが、霧の中を走る新しい峠コースの映像を公開した。ガードレールは「ほとんど」ある。',
    source: 'NEWSDATA',
  },
  {
    game: 'Gloamwood',
    title: 'Who let the fire go out? Now the game tells you',
    summary:
      'A small log beside the camp names whoever slept through their watch. It can be turned off between friends.',
    source: 'STEAM',
    picture: 'gloamwood-1',
  },
  {
    game: 'Longnight',
    title: 'Night 300 is real, says the developer, and somebody has seen it',
    summary:
      'For a year players have argued whether the counter stops at 299. A post with a single blurred picture suggests that it does not, and that the sun has an opinion about it.',
    source: 'NEWSDATA',
    picture: 'longnight-1',
  },
  {
    game: 'Dust Quorum',
    title: 'Market loses a wall, gains an argument',
    summary: 'The northern entrance of the most played map is open from this week. Snipers are asked to stay calm.',
    source: 'STEAM',
    picture: 'quorum-1',
  },
  {
    game: 'Pocket Derby',
    title: 'Horns now have feelings',
    summary: 'Hold the button longer for regret. Twelve new cars, all of them small.',
    source: 'IGDB',
    picture: 'derby-1',
  },
  {
    game: 'Orbital Debt',
    title: 'Interest falls by half a percent for the holidays',
    summary: 'Freight pilots may pay back in antimatter until the sixth of January.',
    source: 'STEAM',
    picture: 'debt-1',
  },
  {
    game: 'Hollow Reach',
    title: 'The lift on deck nine works, but asks questions',
    summary: 'A free update adds one room, one door, and a reason not to open it.',
    source: 'STEAM',
    picture: 'reach-1',
  },
]

/**
 * These have no game to match and no weekly draw, so each digest has them all, in this order. The
 * type leaves out `source` as well, because the digest gives none for general news.
 */
export const generalNews: readonly Omit<NewsItem, 'game' | 'source'>[] = [
  {
    title: 'Handhelds were the most unwrapped present of the year',
    summary:
      'Shops report that every third console sold in December fits into a coat pocket. Repair cafés expect the first sticks to drift by Easter, and have ordered accordingly.',
    picture: 'driftline-1',
  },
  {
    title: 'A museum opens its doors to save files',
    summary: 'Bring your oldest memory card: the curators read it while you wait, and keep the best village names.',
    picture: 'saltmere-2',
  },
  {
    title: 'Winter charity run raises money with bad ideas',
    summary: 'One hundred hours of games played with a trumpet.',
  },
]
