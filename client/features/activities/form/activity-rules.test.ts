import { expect, test } from 'vitest'
import { clampCapacity, instructionProblem, slugWhileTyping, trimSlug } from './activity-rules.ts'

test.each([
  ['7.5', 8],
  ['many', 2],
  ['', 2],
  [-3, 2],
  [1000, 150],
  [Infinity, 2],
])('a wanted number of %s members becomes %s', (typed, members) => {
  expect(clampCapacity(typed)).toBe(members)
})

test.each([
  ['My Cool  Raid!', 'my-cool-raid', 'my-cool-raid'],
  [' Raid ', '-raid-', 'raid'],
  ['Ünïcode', 'ncode', 'ncode'],
])('"%s" is shown as %s while typing, and stored as %s', (text, typed, stored) => {
  expect([slugWhileTyping(text), trimSlug(slugWhileTyping(text))]).toEqual([typed, stored])
})

test.each([
  ['OTHER', ' ', 'instructionRequired'],
  ['OTHER', 'Ask me', undefined],
  ['URL', 'https://ada:secret@example.com', 'urlInvalid'],
  ['URL', 'ftp://example.com', 'urlInvalid'],
  ['IP', '10.0.0.7:25565', undefined],
  ['IP', '-host.example', 'ipInvalid'],
  ['DISCORD', 'discord.gg/raid', undefined],
] as const)('%s "%s": %s', (type, value, problem) => {
  expect(instructionProblem(type, value)).toBe(problem)
})
