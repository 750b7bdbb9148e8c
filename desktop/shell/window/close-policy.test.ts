/*
 * Runs closeDecision through a table in which each row changes the usual situation by what its
 * name says, and compares the answer.
 */
import { expect, test } from 'vitest'
import { closeDecision } from './close-policy.ts'

const usual = { quitting: false, qaMode: false, hasTray: true, consent: 'enabled' } as const

// The test run also lacks consent, so 'close' there shows that qaMode counts before the question.
test.each([
  ['with consent', usual, 'hide'],
  ['while quitting', { ...usual, quitting: true }, 'close'],
  ['in a test run', { ...usual, qaMode: true, consent: undefined }, 'close'],
  ['before the question', { ...usual, consent: undefined }, 'ask'],
  ['declined', { ...usual, consent: 'declined' }, 'quit'],
  ['without a tray', { ...usual, hasTray: false }, 'quit'],
  ['without a tray, before the question', { ...usual, hasTray: false, consent: undefined }, 'quit'],
] as const)('closing the window %s', (_, situation, decision) => expect(closeDecision(situation)).toBe(decision))
