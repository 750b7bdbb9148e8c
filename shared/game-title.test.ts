/*
 * Checks how window titles and process names turn into game names, with each row pairing raw input
 * and the expected name.
 */
import { expect, test } from 'vitest'
import { cleanGameTitle, nameOfForeground } from './game-title.ts'

// "(2011)" stays because a bare number without a dot is no build word.
test.each([
  ['Rocket League® (64-bit, DX11, Cooked)', 'Rocket League'],
  ['Portal 2 (2011)', 'Portal 2 (2011)'],
  ['Minecraft 1.20 - Singleplayer', 'Minecraft 1.20'],
  ['Half-Life', 'Half Life'],
  ['FortniteClient-Win64-Shipping', 'Fortnite'],
  ['EldenRing', 'Elden Ring'],
  ['MyGame_Client', 'My Game'],
])('%s', (title, name) => expect(cleanGameTitle(title)).toBe(name))

// A blank title falls back to the process name, where "FIFA" keeps its capitals.
test.each([
  [{ isGame: true, title: 'MyGame™ - DX12', processName: 'a.exe' }, 'My Game'],
  [{ isGame: true, title: '', processName: 'rocket_league.exe' }, 'Rocket League'],
  [{ isGame: true, title: ' ', processName: 'FIFA-remastered' }, 'FIFA Remastered'],
  [{ isGame: true, title: '', processName: '' }, 'Desktop'],
  [{ isGame: false, title: 'Mail', processName: 'mail.exe' }, 'Desktop'],
])('%o in front', (window, name) => expect(nameOfForeground(window)).toBe(name))
