/*
 * Mounts the profile widgets for Steam, Discord, Twitch, YouTube and itch.io, and the Minecraft
 * server panel, and checks the texts and links that a visitor gets. The widget tests go through
 * `show`, which wraps the given integration data in a profile and returns the mounted widget with
 * a reader for its texts. The Minecraft component takes a user and an address instead of a
 * profile, so its test mounts it directly and fakes the service that it asks. The last test calls
 * the greeting helpers without mounting anything.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import type { IntegrationData, ScheduledStream, YoutubeData } from '../../../../domain/profiles/integration-data.ts'
import { fakeService } from '../../../../test/fakes.ts'
import { testI18n } from '../../../../test/i18n.ts'
import DiscordWidget from './DiscordWidget.vue'
import ItchioWidget from './ItchioWidget.vue'
import { scramble, styleOf } from './minecraft/greeting.ts'
import MinecraftServer from './minecraft/MinecraftServer.vue'
import SteamWidget from './SteamWidget.vue'
import TwitchWidget from './TwitchWidget.vue'
import YoutubeWidget from './YoutubeWidget.vue'

/**
 * A function rather than a constant, so that each mount gets its own Pinia and no store state
 * passes from one test to the next.
 */
const global = () => ({ plugins: [testI18n(), createPinia()] })

function show(widget: Component, integrationData: IntegrationData, size: 'SMALL' | 'LARGE' = 'SMALL') {
  const profile = { userId: 'ada', displayName: 'Ada', integrationData }
  const shown = mount(widget, { props: { profile, size }, global: global() })
  // Runs of whitespace become one space, but nothing is put between neighbouring elements. That is
  // why the expected texts run together: the name "600" and "10 hrs" read as "60010 hrs".
  const textsOf = (selector: string) => shown.findAll(selector).map((each) => each.text().replaceAll(/\s+/g, ' '))
  return { shown, textsOf }
}

test('Steam shows the most played games first, in whole hours', () => {
  // The playtimes are minutes and also serve as names. 600 minutes give 10 hours and 125 give 2;
  // 30 give 0, because a started hour doesn't count.
  const games = [125, 600, 30].map((playtimeForever) => ({
    gameName: `${playtimeForever}`,
    playtimeForever,
    storeUrl: `https://store.test/${playtimeForever}`,
  }))
  const { textsOf } = show(SteamWidget, { steam: { steamUsername: 'ada', steamProfileUrl: '', ownedGames: games } })
  expect(textsOf('a[href^="https://store.test"]')).toEqual(['60010 hrs', '1252 hrs', '300 hrs'])
})

test('Discord shows as many servers as fit, with the badges that mean something to players', () => {
  // One server more than the large size holds, so both sizes reach their limit. Server 0 has a
  // count of zero, which is shown, while the others have null, which leaves the count out. Its
  // NEWS feature gets no badge.
  const favoriteServers = Array.from({ length: 17 }, (_, index) => ({
    id: `${index}`,
    name: `Server ${index}`,
    memberCount: index === 0 ? 0 : null,
    features: index === 0 ? ['COMMUNITY', 'NEWS', 'VERIFIED'] : [],
  }))
  const discord = { discordUsername: 'ada', discordGlobalName: '', favoriteServers }
  const small = show(DiscordWidget, { discord }).textsOf('section > ul > li')
  const large = show(DiscordWidget, { discord }, 'LARGE').textsOf('section > ul > li')
  expect([small.length, large.length]).toEqual([4, 16])
  expect(small.slice(0, 2)).toEqual(['Server 00 membersCommunityVerified', 'Server 1'])
})

/**
 * Times are relative to the real clock, so the cases don't expire. Negative hours lie in the past.
 */
const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString()
const stream = (title: string, hours: number, isCanceled = false): ScheduledStream => ({
  id: title,
  title,
  startTime: inHours(hours),
  endTime: inHours(hours + 1),
  isCanceled,
})
// The streams are given out of order on purpose: B in 5 hours comes before C in 9. A has already
// started and X, though sooner than B, is cancelled, so neither may be picked.
test.each([
  ['the stream that is on', { isLive: true, streamTitle: 'Racing', streamGame: 'Okto' }, 'RacingLive now · Okto'],
  ['a stream without a title', { isLive: true }, 'LiveLive now'],
  [
    'the next one',
    { upcomingStreams: [stream('C', 9), stream('A', -1), stream('B', 5), stream('X', 2, true)] },
    'BNext',
  ],
  ['nothing to come', { upcomingStreams: [stream('A', -1), stream('X', 2, true)] }, 'No upcoming streams scheduled'],
])('Twitch shows %s', (_, data, expected) => {
  const account = { twitchUsername: 'ada', twitchDisplayName: 'Ada', twitchProfileUrl: 'twitch.tv/ada', isLive: false }
  // The data of the case comes last, so its `isLive: true` replaces the false of the account.
  const { textsOf } = show(TwitchWidget, { twitch: { ...account, ...data } })
  expect(textsOf('.bg-inner')[0]).toContain(expected)
})

const video = (videoId: string) => ({ videoId, title: videoId, publishedAt: '' })
// Video A is both the shared video and the first of the recent ones, and in two cases the trailer
// as well. It must appear in the top section only, which leaves B for the recent videos. If the
// shared video is kept back, the trailer takes the top place.
test.each<[string, Partial<YoutubeData>, string[]]>([
  ['picked', { sharedVideoMode: 'PICKED' }, ['Featured video: A', 'Recent Videos: B']],
  ['the latest', {}, ['Latest video: A', 'Recent Videos: B']],
  ['also the trailer', { channelTrailer: video('A') }, ['Latest video: A', 'Recent Videos: B']],
  [
    'kept back',
    { sharedVideoOnProfile: false, channelTrailer: video('A') },
    ['Channel Trailer: TrailerA', 'Recent Videos: B'],
  ],
])('no YouTube video is shown twice when the shared one is %s', (_, data, expected) => {
  const youtube: YoutubeData = {
    channelId: 'ada',
    channelTitle: 'Ada',
    sharedVideoOnProfile: true,
    sharedVideo: video('A'),
    sharedVideoMode: 'LATEST_LONG_FORM',
    recentVideos: [video('A'), video('B')],
    ...data,
  }
  const { shown } = show(YoutubeWidget, { youtube })
  const sections = shown.findAll('section')
  // `get` returns the first link of a section. A stands before B in `recentVideos`, so a repeated
  // A would show up here.
  expect(sections.map((each) => `${each.get('h3').text()}: ${each.get('a').text()}`)).toEqual(expected)
})

test('itch.io shows all games if none are chosen, and only links to web pages', () => {
  // The address isn't a web page, so the title must appear without a link. The views are written
  // with a thousands separator, and zero downloads are left out.
  const game = { gameId: '1', title: 'Tides', url: 'javascript:alert(1)', viewsCount: 1204, downloadsCount: 0 }
  const { shown, textsOf } = show(ItchioWidget, {
    itchio: { itchioDisplayName: 'Ada', itchioUsername: 'ada', selectedGames: [], publishedGames: [game] },
  })
  expect([textsOf('li'), shown.findAll('a').length]).toEqual([['TidesGame1,204views'], 0])
})

// A failed request reads the same as a server that is offline. A greeting is shown only for a
// server that is online, even if an offline answer contains one.
test.each([
  [{ online: true, playersOnline: 1204, version: '1.21', motd: [{ text: 'Hi' }] }, '1,204 / 0 online · 1.21', 'Hi'],
  [{ online: false, motd: [{ text: 'Hi' }] }, 'Offline', undefined],
  [500, 'Offline', undefined],
])('a Minecraft server that answers %o', async (answer, expected, greeting) => {
  fakeService({ 'GET /api/users/ada/integrations/minecraft/server-status': answer })
  const shown = mount(MinecraftServer, { props: { userId: 'ada', address: 'mc.test' }, global: global() })
  // Must run before the promises are flushed, because this text is replaced once the answer is
  // there.
  expect(shown.text()).toContain('Checking server…')
  await flushPromises()
  await vi.waitFor(() => expect(shown.text()).toContain(expected))
  // Without a greeting, the element is missing and the left side is false, hence `greeting ??
  // false`.
  expect(shown.find('.whitespace-pre-wrap').exists() && shown.get('.whitespace-pre-wrap').text()).toBe(
    greeting ?? false,
  )
  shown.unmount()
})

test('a server’s greeting can only change colours, and its flickering text keeps its shape', () => {
  // The shadow is the text colour with each channel divided by four and rounded down: ff (255)
  // gives 3f (63), aa (170) gives 2a (42), and 00 stays 00.
  expect(styleOf({ text: '', color: '#FFAA00', underlined: true, strikethrough: true })).toEqual({
    color: '#FFAA00',
    textShadow: '1px 1px 0 #3f2a00',
    textDecoration: 'underline line-through',
  })
  // A value that isn't a plain colour is dropped and leaves no style at all, not even a shadow.
  expect(styleOf({ text: '', color: 'url(https://elsewhere.test)' })).toEqual({})
  // The characters may change at random, but the line break and the space must stay where they
  // are.
  expect(scramble('a\nb c')).toMatch(/^\S\n\S \S$/)
})
