/*
 * Checks the restart delays, the line splitter and the stopping of a child, the last with a real
 * Node process.
 */
import { spawn } from 'node:child_process'
import { expect, test } from 'vitest'
import { createLineSplitter, createRestartBudget, stopAndWait } from './sidecar-process.ts'

test('restarts wait longer each time, end after five, and begin anew after a healthy run', () => {
  const budget = createRestartBudget()
  // The third run is one millisecond short of the healthy 60,000 and so resets nothing; the sixth
  // call finds no delay left.
  const delays = [10, 10, 59_999, 10, 10, 10].map((run) => budget.next(run))
  expect(delays).toEqual([1_000, 5_000, 15_000, 30_000, 60_000, undefined])
  expect(budget.spent).toBe(5)
  expect(budget.next(60_000)).toBe(1_000)
})

test('lines come whole however the output is cut, blank ones not at all', () => {
  const lines: string[] = []
  const take = createLineSplitter((line) => lines.push(line))
  for (const chunk of ['{"a"', ':1}\r\n\n  \n{"b":2}', '\n{"unfin']) take(chunk)
  expect(lines).toEqual(['{"a":1}', '{"b":2}'])
})

test('a child that does not listen is killed after the time-out', async () => {
  const deaf = spawn(process.execPath, [
    '-e',
    `process.on('SIGTERM', () => {}); console.log(); setInterval(() => {}, 9)`,
  ])
  // The child prints only once its SIGTERM handler is set. A signal sent before that would end it,
  // and the test would not see SIGKILL.
  await new Promise((started) => deaf.stdout.once('data', started))
  const ended = new Promise((resolve) => deaf.once('exit', (_, signal) => resolve(signal)))
  await stopAndWait(deaf, 200)
  expect(await ended).toBe('SIGKILL')
})
