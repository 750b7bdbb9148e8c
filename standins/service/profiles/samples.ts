/*
 * Builds the profile pages and profile visits of the sample players from a compact table. Each row
 * goes by the player's name, which leads to the user id and to the accounts of the same player.
 * Short texts in the row are split into colours and boxes, mixed lists into headers and links, and
 * withAccountLines then completes the page. Visits pair four creators with the sample fans and
 * take their numbers from chance, keyed by both parties. Nothing is kept between calls: the pages
 * and visits are built anew from the table.
 */
import type { WidgetKey, WidgetLayout } from '../../../shared/service/profiles.ts'
import { chance } from '../data/sample-random.ts'
import { sampleAccountsOf } from '../integrations/samples.ts'
import { idOf, sampleFanIds } from '../people/samples.ts'
import { plainLink, withAccountLines } from './account-lines.ts'
import { themeOf } from './palette.ts'
import type { Link, LinkHeader, ProfilePage, StoredTheme, Visit } from './records.ts'
import type { ThemeFields } from './theme.ts'

/**
 * What a row may say about a profile. Every field is optional, and linksOf, themeFrom and
 * widgetsOf each turn one part of the row into its stored form.
 */
interface Sample {
  /** The colours of page, card, text and accent. A fifth one glows at the top of the page. */
  colors?: string
  /**
   * Laid over the theme that the colours give, so these fields count only together with colors.
   * The type checks names such as the font or the corner style, but sizes such as "4px" are plain
   * strings to it.
   */
  looks?: ThemeFields
  /** A text is a header for the links that follow it. */
  links?: readonly (string | (Pick<Link, 'linkName'> & Partial<Link>))[]
  /** The boxes in their order. "POSTS/LARGE" has another size than the default. */
  widgets?: string
}

/**
 * The key is the player's name. It goes to idOf and to sampleAccountsOf, and sampleVisits repeats
 * four of the names, so renaming a player here means renaming them there too. The order of the
 * rows becomes the order of the pages, and the position of a link in its list becomes part of its
 * id.
 */
const samples: Readonly<Record<string, Sample>> = {
  mirelle: {
    links: [
      { linkName: 'Late shift, Thursdays', account: 'twitch', linkAddress: 'https://www.twitch.tv/mirelle_plays' },
      'Watch me',
      { linkName: 'Runs without a flask', linkAddress: 'https://www.youtube.com/@mirelle-plays' },
      { linkName: 'The Drowned Bell', linkAddress: 'https://discord.gg/kestova-1' },
    ],
    widgets: 'POSTS LINKS/SMALL ACHIEVEMENTS RATINGS PLAYLISTS',
  },
  okto_9: {
    colors: '#120302 #240A06 #FFE9D6 #FF6A1F #7A1606',
    looks: { customFont: 'Pirata One', cornerStyle: 'SHARP', customAnimation: 'glow-pulse', avatarBorderSize: '4px' },
    links: [
      {
        linkName: 'Day 12: still no flask',
        linkAddress: 'https://no-flask.example/day-12',
        iconMode: 'ICON',
        iconKey: 'flame',
        color: '#F97316',
        featured: true,
      },
      'Suffer with me',
      {
        linkName: 'Route notes, boss by boss',
        linkAddress: 'https://no-flask.example/routes',
        iconMode: 'ICON',
        iconKey: 'map-2',
        color: '#EF4444',
      },
      {
        linkName: 'Ashlight store',
        type: 'CODE',
        code: 'NOFLASK',
        linkAddress: 'https://shops.example/ashlight',
        iconMode: 'ICON',
        iconKey: 'discount',
        color: '#F59E0B',
      },
    ],
    widgets: 'TWITCH LINKS/SMALL POSTS YOUTUBE STEAM DISCORD ACHIEVEMENTS RATINGS PLAYLISTS',
  },
  Brandt: {
    colors: '#0B0618 #150C2A #F3E9FF #FF2E93 #3A0CA3',
    looks: {
      customFont: 'Orbitron',
      cornerStyle: 'SHARP',
      customAnimation: 'slide-up',
      avatarBorderRadius: '8px',
      avatarBorderSize: '3px',
    },
    links: [
      'Garage',
      {
        linkName: 'My tune for wet roads',
        linkAddress: 'https://garage88.example/brandt/wet',
        iconMode: 'ICON',
        iconKey: 'steering-wheel',
        color: '#EC4899',
        featured: true,
      },
      {
        linkName: 'Lap times, all of them',
        linkAddress: 'https://garage88.example/brandt',
        iconMode: 'ICON',
        iconKey: 'stopwatch',
        color: '#8B5CF6',
      },
      {
        linkName: 'Wet Tarmac shop',
        type: 'CODE',
        code: 'THIRDPLACE',
        iconMode: 'ICON',
        iconKey: 'ticket',
        color: '#0EA5E9',
      },
    ],
    widgets: 'POSTS EPIC_GAMES XBOX LINKS/SMALL RATINGS DISCORD ACHIEVEMENTS',
  },
  Tamsin: {
    colors: '#14110B #1E1A12 #F6EFE0 #E0A83A',
    looks: { customFont: 'DM Sans', cornerStyle: 'SOFT', gridStyle: 'RAIL' },
    links: [
      {
        linkName: 'Join the five-stack',
        linkAddress: 'https://second-vote.example/join',
        iconMode: 'ICON',
        iconKey: 'users-group',
        color: '#F59E0B',
        featured: true,
      },
      {
        linkName: 'Crosshair',
        type: 'CODE',
        code: 'DQ-4F2A-LOUD',
        iconMode: 'ICON',
        iconKey: 'focus-2',
        color: '#84CC16',
      },
    ],
    widgets: 'POSTS DISCORD TWITCH STEAM LINKS/SMALL RATINGS PLAYLISTS ACHIEVEMENTS',
  },
  juno_exe: {
    colors: '#07140D #0D2117 #DFFFEA #4DFF9A',
    looks: {
      customFont: 'Silkscreen',
      cornerStyle: 'SHARP',
      customAnimation: 'stagger-rise',
      avatarBorderRadius: '8px',
      pageCardBorderSize: '2px',
      pageCardBorderStyle: 'dashed',
    },
    links: [
      'readme.txt',
      {
        linkName: 'who_let_the_fire_out.log',
        linkAddress: 'https://juno.example/fire.log',
        iconMode: 'ICON',
        iconKey: 'terminal-2',
        color: '#14B8A6',
      },
      {
        linkName: 'Tent simulator (free)',
        linkAddress: 'https://juno.example/tent',
        iconMode: 'ICON',
        iconKey: 'tent',
        color: '#84CC16',
      },
    ],
    widgets: 'MINECRAFT/LARGE ROBLOX/LARGE LINKS/SMALL RATINGS POSTS ACHIEVEMENTS',
  },
  halvard: {
    colors: '#E9EFF4 #FBFDFE #14212B #1F6F9E #C3D9E8',
    looks: { customFont: 'Source Serif 4', cornerStyle: 'SOFT', customAnimation: 'fade-in', avatarBorderRadius: '22%' },
    links: [
      {
        linkName: 'The logbook, night by night',
        linkAddress: 'https://night212.example',
        iconMode: 'ICON',
        iconKey: 'notebook',
        color: '#0EA5E9',
        featured: true,
      },
    ],
    widgets: 'MINECRAFT/LARGE POSTS STEAM LINKS/SMALL RATINGS PLAYLISTS ACHIEVEMENTS',
  },
  pipsqueak: {
    colors: '#FFD9EC #FFF6FB #3B0A2A #D6156C #FFE87A',
    looks: {
      customFont: 'Bungee',
      cornerStyle: 'ROUND',
      customAnimation: 'scale-in',
      avatarBorderSize: '5px',
      pageCardBorderSize: '2px',
    },
    links: [
      {
        linkName: 'BEEP',
        linkAddress: 'https://beep.example',
        iconMode: 'ICON',
        iconKey: 'car',
        color: '#EC4899',
        featured: true,
      },
      {
        linkName: 'Sticker sheet',
        linkAddress: 'https://beep.example/stickers',
        iconMode: 'ICON',
        iconKey: 'sticker',
        color: '#8B5CF6',
      },
    ],
    widgets: 'EPIC_GAMES/LARGE POSTS ROBLOX LINKS/SMALL RATINGS PLAYLISTS',
  },
  IlseVanDoorn: {
    colors: '#0A1018 #111A26 #E4EDF7 #5BC0EB',
    looks: { customFont: 'JetBrains Mono', cornerStyle: 'SHARP', gridStyle: 'UNIFORM', avatarBorderRadius: '22%' },
    links: [
      {
        linkName: 'Delivery board',
        linkAddress: 'https://ilse-hauls.example/board',
        iconMode: 'IMAGE',
        image: 'pictures/debt-2.webp',
        featured: true,
      },
      'Paperwork',
      {
        linkName: 'Cheapest docks this week',
        linkAddress: 'https://ilse-hauls.example/docks',
        iconMode: 'ICON',
        iconKey: 'anchor',
        color: '#3B82F6',
      },
      {
        linkName: 'Perigee dealer code',
        type: 'CODE',
        code: 'ILSE381',
        linkAddress: 'https://shops.example/perigee',
        iconMode: 'ICON',
        iconKey: 'rocket',
        color: '#0EA5E9',
      },
    ],
    widgets: 'YOUTUBE TWITCH LINKS POSTS XBOX RATINGS PLAYLISTS ACHIEVEMENTS',
  },
  'rook-and-rye': {
    colors: '#1B1410 #281E18 #F7E9DA #E8825A',
    looks: { customFont: 'Manrope', cornerStyle: 'ROUND' },
    links: [
      'Our games',
      {
        linkName: 'Moth Post Office: the demo',
        linkAddress: 'https://rook-and-rye.itch.io',
        iconMode: 'BRAND',
        featured: true,
      },
      {
        linkName: 'Letters from players',
        linkAddress: 'https://rookandrye.example/letters',
        iconMode: 'ICON',
        iconKey: 'mail-heart',
        color: '#EF4444',
      },
    ],
    widgets: 'ITCHIO/LARGE VERIFIED_GAMES LINKS/SMALL DISCORD RATINGS',
  },
  Käthe: {
    colors: '#F3EEE3 #FFFDF8 #1E2A2E #0F766E #BFE0DA',
    looks: { customFont: 'Source Serif 4', cornerStyle: 'ROUND', customAnimation: 'fade-in' },
    links: [
      {
        linkName: 'Segeltagebuch',
        linkAddress: 'https://kaethe.example/tagebuch',
        iconMode: 'ICON',
        iconKey: 'sailboat',
        color: '#14B8A6',
        featured: true,
      },
      {
        linkName: 'Suppe für lange Abende',
        linkAddress: 'https://kaethe.example/suppe',
        iconMode: 'ICON',
        iconKey: 'soup',
        color: '#F97316',
      },
    ],
    widgets: 'POSTS YOUTUBE LINKS/SMALL ITCHIO PLAYLISTS RATINGS DISCORD',
  },
  Yukimi_雪見: {
    colors: '#050214 #0E0726 #E9F7FF #22E6FF #B5179E',
    looks: {
      customFont: 'Orbitron',
      cornerStyle: 'SHARP',
      customAnimation: 'blur-reveal',
      pageBackgroundGradientType: 'radial-gradient',
      avatarBorderSize: '4px',
    },
    links: [
      {
        linkName: '雪見 on Twitch',
        account: 'twitch',
        linkAddress: 'https://www.twitch.tv/kestova_yukimi',
        featured: true,
      },
      {
        linkName: '今夜の峠 / Tonight’s road',
        linkAddress: 'https://touge.example/tonight',
        iconMode: 'ICON',
        iconKey: 'road',
        color: '#8B5CF6',
      },
      {
        linkName: '猫の写真',
        linkAddress: 'https://touge.example/cats',
        iconMode: 'ICON',
        iconKey: 'cat',
        color: '#EC4899',
      },
    ],
    widgets: 'TWITCH EPIC_GAMES POSTS XBOX LINKS/SMALL YOUTUBE RATINGS PLAYLISTS',
  },
  Kestrel: {
    colors: '#000000 #0A0A0A #F5F5F5 #2CDDB9',
    looks: { customFont: 'Uncut Sans', cornerStyle: 'SOFT' },
    links: [
      {
        linkName: 'What broke? Tell me',
        linkAddress: 'kestrel@kestova.example',
        iconMode: 'ICON',
        iconKey: 'bug',
        color: '#14B8A6',
      },
    ],
  },
}

/**
 * Boxes that are large when their entry names no size. A plain "LINKS" is therefore large, while
 * "LINKS/SMALL" overrides this set; boxes outside the set start small.
 */
const LARGE = new Set(['LINKS', 'POSTS', 'YOUTUBE', 'STEAM'])

/**
 * Turns the list of boxes into layouts, in the order in which they are written. Blank pieces are
 * removed before the numbering, so a doubled space leaves no gap in displayOrder.
 */
const widgetsOf = (list = ''): WidgetLayout[] =>
  list
    .split(' ')
    .filter(Boolean)
    .map((entry, displayOrder) => {
      // The default applies only if nothing follows the key: "POSTS" becomes LARGE, "RATINGS"
      // SMALL and "MINECRAFT/LARGE" stays LARGE. It can use widgetKey because destructuring
      // assigns the first piece before it works out the second.
      const [widgetKey = '', size = LARGE.has(widgetKey) ? 'LARGE' : 'SMALL'] = entry.split('/')
      // Both casts silence the compiler, so a misspelt key or size in the table is not noticed
      // here and reaches the page as it is. The first box has displayOrder 0, and no box starts
      // hidden.
      return { widgetKey: widgetKey as WidgetKey, displayOrder, size: size as 'SMALL' | 'LARGE', hidden: false }
    })

/**
 * Splits a mixed list into headers and links, where each link points to the nearest text above it.
 * The caller spreads the result into the page, so the names of the two fields returned are also
 * fields of the page.
 */
function linksOf(userId: string, list: Sample['links'] = []) {
  // Filled while the links are being built, so its last item is the header that applies to the
  // entry at hand. This works only because the list is walked once, from first to last.
  const headers: LinkHeader[] = []
  // The index counts texts and links together. The list of mirelle gives link-0, header-1, link-2
  // and link-3, so inserting an entry changes the ids of those after it.
  const links = list.flatMap((entry, index): Link[] => {
    // A plain text opens a new group. It ends the group before it, so a later link can't return to
    // an earlier header by its position.
    if (typeof entry === 'string') {
      // Must be added before the next entry is read, because the following links look up their
      // header at the end of this list.
      headers.push({ linkHeaderId: `${userId}-header-${index}`, name: entry, holdsAccounts: false })
      // An empty array makes flatMap add nothing, so the text leaves no hole among the links.
      return []
    }
    // The order of the spreads decides: plainLink supplies the defaults, the id and header come
    // next, and the entry wins over both. Links above the first text get null as their header:
    // "Late shift, Thursdays" has none, while "The Drowned Bell" belongs to "Watch me", which is
    // header-1.
    return [
      { ...plainLink, linkId: `${userId}-link-${index}`, headerId: headers.at(-1)?.linkHeaderId ?? null, ...entry },
    ]
  })
  return { headers, links }
}

/**
 * Returns a complete stored theme, or undefined for a player who has none.
 */
function themeFrom(userId: string, { colors, looks }: Sample): StoredTheme | undefined {
  // The position alone tells which colour is meant, so the texts need exactly one space between
  // colours. The row of Tamsin has four, which leaves glow undefined; the row of Brandt has a
  // fifth, "#3A0CA3", which is passed on as the glow.
  const [page, card, text, accent, glow] = colors?.split(' ') ?? []
  // The first four colours are needed together. With fewer there is no theme at all, and the looks
  // of the row are dropped as well; mirelle, who has no colours, ends here.
  if (!page || !card || !text || !accent) return undefined
  // A constant instead of the current time, so the sample themes come out the same on each start.
  const at = '2026-03-01T18:00:00.000Z'
  // Looks come after themeOf and replace what it derived from the colours, such as a font or
  // border size. The id and the times come last, so looks can't change them.
  return {
    ...themeOf({ page, card, text, accent }, glow),
    ...looks,
    profileThemeId: `${userId}-theme`,
    createdAt: at,
    updatedAt: at,
  }
}

export const sampleProfiles = (): ProfilePage[] =>
  Object.entries(samples).map(([name, sample]) => {
    // The same id goes into the page, its link and header ids and its theme id, which keeps these
    // ids distinct between players.
    const userId = idOf(name)
    // The theme key is present even if its value is undefined, as for mirelle.
    const page = {
      userId,
      ...linksOf(userId, sample.links),
      theme: themeFrom(userId, sample),
      widgets: widgetsOf(sample.widgets),
      sharedBlocks: [],
    }
    // Accounts are looked up by name, not by user id. The page that withAccountLines returns is
    // the result, so anything added to a page must be in place before this call.
    return withAccountLines(page, { integrations: sampleAccountsOf(name) })
  })

/** Visits to the creators' profiles. */
export const sampleVisits = (now: number): Visit[] =>
  ['okto_9', 'IlseVanDoorn', 'Yukimi_雪見', 'Kestrel'].flatMap((creator) =>
    sampleFanIds.map((visitorId) => ({
      visitorId,
      visitedId: idOf(creator),
      count: 1 + Math.floor(chance('visits', creator, visitorId) * 60),
      lastAt: new Date(now - chance('last visit', creator, visitorId) * 90 * 86_400_000).toISOString(),
    })),
  )
