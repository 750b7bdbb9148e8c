/*
 * Checks, against a running service with a client folder of one page, that a missing file is
 * refused while an address without an ending gets the client's page.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { runTestService } from '../test-service.ts'

const clientFolder = mkdtempSync(join(tmpdir(), 'kestova-client-'))
writeFileSync(join(clientFolder, 'index.html'), '<title>Kestova</title>')
afterAll(() => rmSync(clientFolder, { recursive: true }))

const service = runTestService({ clientFolder })

// Neither path exists in the folder, so only the ending `.js` makes the difference.
test.each([
  ['/posts/a-boat', 200],
  ['/assets/gone.js', 404],
])('a program that previews links and accepts any type gets %s with %i', async (path, status) => {
  expect((await fetch(service.url + path, { headers: { accept: '*/*' } })).status).toBe(status)
})
