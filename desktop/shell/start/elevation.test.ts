/*
 * Expects a process id only from a positive number after the switch; zero, negatives, words and
 * other switches give undefined.
 */
import { expect, test } from 'vitest'
import { predecessorOf } from './elevation.ts'

test.each([
  ['--elevated-relaunch=4321', 4321],
  ['--elevated-relaunch=0', undefined],
  ['--elevated-relaunch=-5', undefined],
  ['--elevated-relaunch=soon', undefined],
  ['--hidden', undefined],
])('%s waits for process %s', (argument, pid) => expect(predecessorOf(['x', argument])).toBe(pid))
