/*
 * Starts small shell scripts as installers and checks what `startInstaller` makes of the way they
 * end.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { startInstaller } from './start-installer.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-installer-'))
afterAll(() => rmSync(folder, { recursive: true }))

// `sleep 1` outlasts the 500 ms that `startInstaller` waits, and exit code 0 is no failure, so
// both count as started.
test.each([
  ['waits for this program to end', 'sleep 1', 'started'],
  ['is done at once', 'exit 0', 'started'],
  ['gives up at once', 'exit 3', 'it ended with 3'],
])('an installer that %s', async (_does, script, outcome) => {
  const file = join(folder, 'setup.sh')
  writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  const started = startInstaller(file, { restart: true }).then(
    () => 'started',
    (error: Error) => error.message,
  )
  expect(await started).toBe(outcome)
})
