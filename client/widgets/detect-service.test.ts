/*
 * Checks that a missing scheme, spaces, capitals and a final dot don't hide a service, while
 * similar names, other schemes and empty text get the plain link icon.
 */
import { expect, test } from 'vitest'
import { detectService } from './detect-service.ts'

test.each([
  ['discord.gg/okto', 'tabler-brand-discord-filled'],
  ['  //www.Twitch.tv./okto_9', 'tabler-brand-twitch'],
  ['HTTP://store.steampowered.com/app/1', 'tabler-brand-steam'],
  ['https://discord.com@elsewhere.example', 'tabler-link'],
  ['notdiscord.com', 'tabler-link'],
  ['javascript:alert(1)', 'tabler-link'],
  ['', 'tabler-link'],
])('%j is recognised as %s', (address, icon) => {
  expect(detectService(address).icon).toBe(icon)
})
