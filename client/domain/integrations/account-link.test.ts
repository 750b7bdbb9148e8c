/*
 * Runs useDiscordLink in a mounted component with a fake bridge and service, and checks which
 * events end the waiting and whether the player's record then shows the link.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { useDiscordLink } from './account-link.ts'

const CONNECT = 'GET /api/users/ada/integrations/discord/connect?mobile=false'
const returned = (query: string) =>
  window.dispatchEvent(new CustomEvent('kestova:integration-returned', { detail: query }))

// The last column is true for linked, false for refused and undefined for still waiting.
test.each([
  ['the player comes back to the window', () => window.dispatchEvent(new Event('focus')), true],
  ['the service sends its result', () => returned('discord_connected=true'), true],
  ['it was refused', () => returned('discord_connected=false&error=access_denied'), false],
  ['another account was linked', () => returned('steam_connected=true'), undefined],
])('linking Discord is over when %s', async (_, happen, isLinked) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const openExternalAuth = vi.fn<(address: string) => Promise<void>>(async () => {})
  fakeBridge({ openExternalAuth })
  fakeService({
    [CONNECT]: { redirectUrl: 'https://discord.test/agree' },
    'GET /api/users/authorized': { userId: 'ada', displayName: 'Ada', discordProfile: { username: 'ada' } },
  })
  // The composable has to be called within setup, so its result is handed out through this
  // variable.
  let link: ReturnType<typeof useDiscordLink> | undefined
  const component = {
    setup() {
      const session = useAuthenticationStore()
      session.token = 'ada'
      session.currentUser = { userId: 'ada', displayName: 'Ada' }
      link = useDiscordLink()
      return () => null
    },
  }
  const shown = mount(component, { global: { plugins: [testI18n(), createPinia()] } })
  await link?.link()
  // Opening the consent page ends nothing yet: isLinking stays true until something comes back.
  expect([openExternalAuth.mock.calls, link?.isLinking.value]).toEqual([[['https://discord.test/agree']], true])
  happen()
  await flushPromises()
  expect(link?.isLinking.value).toBe(isLinked === undefined)
  // The player starts without a discordProfile, so having one proves that the record was read
  // again.
  expect(Boolean(useAuthenticationStore().currentUser?.discordProfile)).toBe(isLinked === true)
  // Unmounting takes the window listeners away, which would otherwise hear the events of the next
  // case.
  shown.unmount()
})
