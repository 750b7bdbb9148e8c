/*
 * Covers the queue of capture actions and the marker of the first launch. The relay test is one
 * sequence, in which each step builds on the listening state that the previous one left.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { SETTINGS_FILE } from '../settings/settings-store.ts'
import { createCaptureActionRelay } from './capture-action-relay.ts'
import { noteFirstLaunch } from './first-launch.ts'

test('capture actions wait for a page that listens, the newest 25 of them', () => {
  const sent: string[] = []
  const relay = createCaptureActionRelay({ hasPage: () => true, send: ({ action }) => void sent.push(action) })
  for (let number = 1; number <= 26; number += 1) relay.record({ action: `${number}` })
  // The 26th action pushes out the first, which leaves 2 to 26. Draining also marks the page as
  // listening, so the next action is sent at once.
  expect(relay.drain().map(({ action }) => action)).toEqual(Array.from({ length: 25 }, (_, at) => `${at + 2}`))

  relay.record({ action: 'live' })
  relay.detach()
  relay.record({ action: 'reloading' })
  expect([sent, relay.drain()]).toEqual([['live'], [{ action: 'reloading' }]])

  relay.detach()
  relay.record({ action: 'going back' })
  // Attaching sends the queued action through `send` instead of returning it, so the drain after
  // it finds nothing.
  relay.attach()
  expect([sent, relay.drain()]).toEqual([['live', 'going back'], []])
})

test('only a fresh installation has a first launch, and only one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'kestova-first-'))
  expect([noteFirstLaunch(folder), noteFirstLaunch(folder)]).toEqual([true, false])

  const older = mkdtempSync(join(tmpdir(), 'kestova-first-'))
  writeFileSync(join(older, SETTINGS_FILE), '{}')
  expect(noteFirstLaunch(older)).toBe(false)
  // The marker is written for older installations too, so later starts stop at it without looking
  // at the settings.
  expect(existsSync(join(older, 'first-launch-reported'))).toBe(true)
  for (const each of [folder, older]) rmSync(each, { recursive: true })
})
