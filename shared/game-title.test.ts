import { expect, test } from 'vitest'
import { cleanGameTitle } from './game-title.ts'

test.each([
  ['Rocket League® (64-bit, DX11, Cooked)', 'Rocket League'],
  ['Portal 2 (2011)', 'Portal 2 (2011)'],
  ['Minecraft 1.20 - Singleplayer', 'Minecraft 1.20'],
  ['Half-Life', 'Half Life'],
  ['FortniteClient-Win64-Shipping', 'Fortnite'],
  ['EldenRing', 'Elden Ring'],
])('%s', (title, name) => expect(cleanGameTitle(title)).toBe(name))
