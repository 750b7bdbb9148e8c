/*
 * Checks the rules of a profile: how links are told from names and grouped, which blocks and boxes
 * show in which order, and what a theme turns into. All of it runs on plain records without a page
 * or a service. The theme tests go from choosing colours, through odd input, to the contrast of
 * the finished tokens.
 */
import { expect, test } from 'vitest'
import { groupLinksByHeader, isCopyOnlyLink, looksLikeHandle, type ProfileLink } from './links/profile-links.ts'
import type { Profile } from './profile.ts'
import { shownBlocks } from './shared-blocks.ts'
import { contrastRatio } from './theme/colors.ts'
import { applyAccent, applyPalette, setBackgroundType, THEME_PRESETS, themesEqual } from './theme/theme.ts'
import { themeTokens } from './theme/theme-tokens.ts'
import { profileWidgets } from './widgets.ts'

/**
 * Has an address that opens in a browser and no header, so each test names just what matters to
 * it.
 */
const link = (linkId: string, more: Partial<ProfileLink> = {}): ProfileLink => ({
  linkId,
  linkName: linkId,
  linkAddress: `https://${linkId}.example`,
  ...more,
})

test.each([
  ['ada', true],
  ['ada#1234', true],
  ['two words', true],
  ['ada@example.com', true],
  ['example.com/ada', false],
  ['//cdn.example', false],
  ['game://join/1', false],
  ['127.0.0.1:25565/map', false],
  ['  ', false],
])('"%s" is a name to copy: %s', (address, isHandle) => {
  expect(looksLikeHandle(address)).toBe(isHandle)
})

test('links stand under their headers, and the featured one above all', () => {
  const links = [link('a', { headerId: 'gone' }), link('b', { headerId: 'h1' }), link('c', { featured: true })]
  const hidden = link('d', { headerId: 'h2', showOnProfile: false })
  const headers = [
    { linkHeaderId: 'h2', name: 'Second', position: 2 },
    { linkHeaderId: 'h1', name: 'First', position: 1 },
  ]
  // Link 'a' names a header that doesn't exist and falls back to the group without one. 'c' is
  // left out because it is featured, and 'Second' vanishes because its only link is hidden.
  const groups = groupLinksByHeader([...links, hidden], headers, 'profile')
  expect(groups.map((group) => [group.header?.name, group.links.map(({ linkId }) => linkId)])).toEqual([
    [undefined, ['a']],
    ['First', ['b']],
  ])
  expect(isCopyOnlyLink(link('e', { integration: 'DISCORD' }))).toBe(true)
})

test('a running stream comes first, with the featured link that leads to it', () => {
  const content = { hasContent: () => true, isLive: true }
  const layouts = [{ widgetKey: 'LINKS' as const, displayOrder: 0, hidden: false }]
  // `more` is spread last so that it can override `isLive`. A block with a preview is listed by
  // that preview, hence 'big' and 'compact' among the keys.
  const keys = (more: object) => shownBlocks({ layouts, ...content, ...more }).map(({ key, preview }) => preview ?? key)
  // 'LINKS' is the only block with a layout, at place 0, yet the live stream and the featured link
  // come before it.
  expect(keys({ featuredChannel: 'TWITCH_STREAM' })).toEqual([
    'big',
    'FEATURED_LINK',
    'LINKS',
    'compact',
    'DISCORD_SERVERS',
  ])
  // With no stream running, and no featured channel given, 'LINKS' keeps its first place and the
  // blocks without a layout follow.
  expect(keys({ isLive: false })).toEqual(['LINKS', 'big', 'FEATURED_LINK', 'DISCORD_SERVERS'])
})

test('boxes stand where their owner put them, and the others behind', () => {
  const profile: Profile = {
    userId: 'ada',
    displayName: 'Ada',
    integrationData: { xbox: { xboxGamertag: 'Ada' } },
    profileWidgetLayouts: [
      { widgetKey: 'POSTS', displayOrder: 0, size: 'SMALL', hidden: false },
      { widgetKey: 'XBOX', displayOrder: 1, hidden: true },
      { widgetKey: 'ACHIEVEMENTS', displayOrder: 2, hidden: true },
    ],
  }
  // Null ratings bring no box, while the one playlist does, though no layout mentions it.
  const counts = { posts: 3, ratings: null, playlists: 1 }
  // 'XBOX' stays in the list although its layout is hidden, and 'ACHIEVEMENTS' doesn't. Boxes
  // without a stored size count as 'SMALL'.
  expect(profileWidgets(profile, counts, false).map(({ key, size }) => `${key} ${size}`)).toEqual([
    'POSTS SMALL',
    'XBOX SMALL',
    'PLAYLISTS SMALL',
    'VERIFIED_GAMES SMALL',
  ])
})

test('a gradient keeps the colour that was chosen for it, and lets a derived one follow', () => {
  // The expected colours below belong to the preset at this index, so they change if the presets
  // are reordered.
  const snow = THEME_PRESETS[5].palette
  const gradient = applyPalette(setBackgroundType({}, 'gradient'), snow)
  expect(gradient.pageBackgroundGradientColorStart).toBe('#AEAFAF')
  // The start colour was derived from the palette, so a new accent moves it from '#AEAFAF' to
  // '#F7ACAC'.
  expect(applyAccent(gradient, '#FF0000').pageBackgroundGradientColorStart).toBe('#F7ACAC')
  const chosen = { ...gradient, pageBackgroundGradientColorStart: '#123456' }
  // '#123456' differs from the derived colour and so counts as chosen; the same accent leaves it
  // alone.
  expect(applyAccent(chosen, '#FF0000').pageBackgroundGradientColorStart).toBe('#123456')
  // A field that is null equals one that is missing.
  expect(themesEqual({ customFont: null }, {})).toBe(true)
})

test('nothing that a player writes into a theme gets into a page’s styles', () => {
  // The semicolon would end one declaration and begin another if the text were put into a style as
  // it is.
  const evil = 'red; background: url(https://spy.example)'
  // The casts get values past the types that the types rule out. 'toString' is a name that plain
  // objects inherit, so a bare lookup by corner style would find a function.
  const theme = {
    pageBackgroundType: 'gradient' as const,
    pageBackgroundGradientType: evil as 'linear-gradient',
    pageBackgroundGradientAngle: evil,
    pageBackgroundGradientColorStart: evil,
    pageCardBackground: evil,
    pageCardBorderStyle: evil as 'solid',
    pageCardBorderSize: evil,
    avatarBorderRadius: evil,
    contentCardAccentColor: evil,
    cornerStyle: 'toString' as 'SOFT',
  }
  // The whole result is turned into text, so a trace in any nested token is found.
  expect(JSON.stringify(themeTokens(theme))).not.toContain('spy')
})

// A colour on itself has a ratio of 1, so the rows with equal text and card pass only if the
// tokens depart from the chosen colour. Grey is the tightest: by the WCAG formula white on #777777
// reaches about 4.48 and black about 4.69.
test.each([
  ['words in the colour of their ground', '#000000', '#202020', '#202020'],
  ['a light theme', '#E9EFF4', '#FBFDFE', '#14212B'],
  ['a grey one', '#777777', '#777777', '#777777'],
  ['a card that is the opposite of its page', '#000000', '#FFFFFF', '#000000'],
])('words can be read in %s', (_, page, card, text) => {
  const theme = themeTokens({
    pageBackgroundSolidColor: page,
    contentCardBackground: card,
    contentCardTextColor: text,
    tabBackground: text,
  })
  const tokens = theme?.page as Record<string, string>
  // Words outside the cards stand on the page's own colour unless the theme gives them a ground.
  const openGround = tokens['--words-ground'] ?? page
  for (const name of ['--color-text', '--color-muted', '--color-faint']) {
    // Each text colour has to be readable on all three grounds at once, which is hardest with a
    // white card on a black page.
    for (const ground of [card, tokens['--color-inner'] ?? '', openGround]) {
      expect(contrastRatio(tokens[name] ?? '', ground), `${name} on ${ground}`).toBeGreaterThanOrEqual(4.5)
    }
  }
  // No accent is set in these themes, so this pair comes from what `themeTokens` picks by itself.
  expect(contrastRatio(tokens['--on-accent'] ?? '', tokens['--accent'] ?? '')).toBeGreaterThanOrEqual(4.5)
})
