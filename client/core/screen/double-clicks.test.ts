/*
 * Checks the guard with two buttons, where the second click of a double click lands on the other
 * one.
 */
import { expect, test } from 'vitest'
import { inSetup } from '../../test/in-setup.ts'
import { useDoubleClickGuard } from './double-clicks.ts'

test('a double click decides about one record, though the next one takes its place', () => {
  inSetup(useDoubleClickGuard)
  const decided: string[] = []
  const [first, next] = ['first', 'next'].map((name) => {
    const button = document.createElement('button')
    button.addEventListener('click', () => decided.push(name))
    document.body.append(button)
    return (detail: number) => button.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  })
  // The detail is the click count: 2 on another button is stopped before its listener, while the
  // next 1 starts afresh.
  first?.(1)
  next?.(2)
  expect(decided).toEqual(['first'])
  next?.(1)
  expect(decided).toEqual(['first', 'next'])
})
