import { expect, test } from 'vitest'
import { absentServices } from './absent-services.ts'
import type { SettingsPatch } from './settings/settings-record.ts'
import type { SettingsStore } from './settings/settings-store.ts'
import { createAccountPresence } from './sign-in/account-presence.ts'

test('style packs ask for an account first', async () => {
  const account = createAccountPresence(() => false)
  const { stylePacks, overlays } = absentServices({ settings: {} as SettingsStore, account })
  expect(await stylePacks.list()).toEqual({ ok: false, reason: 'not-signed-in', packs: [] })
  expect(await overlays.assistantCatchUp()).toEqual([])
  account.signedIn()
  expect(await stylePacks.get('any')).toMatchObject({ ok: false, reason: 'unavailable' })
})

test.each([
  ['en-US', 'en'],
  ['pt-BR', 'pt'],
  ['nl-NL', 'en'],
])('captions in the language of %s are stored as %s', async (locale, language) => {
  let written: SettingsPatch = {}
  const settings = {
    write: async (patch: SettingsPatch) => void (written = patch),
    get: () => written.captionsLanguage,
  } as unknown as SettingsStore
  const { captions } = absentServices({ settings, account: createAccountPresence(() => false) })
  expect(await captions.setLanguage(locale)).toBe(language)
})
