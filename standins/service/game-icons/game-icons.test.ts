/*
 * Tests game icons from end to end, over HTTP against a running service with a temporary data
 * folder. Pictures are drawn by the media tool, players offer them, and one admin session decides
 * about them. The tests share the service, so icons from one test are still there in the next.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pngSquareSize } from '../../../shared/png-square-size.ts'
import { createMediaTool } from '../media/media-tool.ts'
import { startService, type RunningService } from '../service.ts'
import { callAs, signInAs, type Session } from '../sign-in-as.ts'

let service: RunningService
let kestrel: Session
const folder = mkdtempSync(join(tmpdir(), 'kestova-icons-'))

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the address must be read from the service.
  service = await startService({ port: 0, dataFolder: join(folder, 'service'), films: false })
  kestrel = await signInAs(service.url, 'email|player-kestrel')
})
afterAll(async () => {
  // The service is closed first, because its data is in the folder that is removed next.
  await service.close()
  rmSync(folder, { recursive: true })
})

/**
 * The caller states the type of the body; nothing checks it at run time.
 */
const read = async <Body>(response: Response) => (await response.json()) as Body

/** A picture with one colour, as if made by another program. */
async function picture(name: string, color: string, size: string) {
  const path = join(folder, name)
  // One frame of a generated colour is written, and the extension in the name decides the format.
  await createMediaTool().run(['-f', 'lavfi', '-i', `color=${color}:s=${size}`, '-frames:v', '1', path])
  return new File([readFileSync(path)], name)
}

function send(path: string, { access_token }: Session, fields: Record<string, string | File>) {
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.append(name, value)
  // The content type isn't set by hand, because fetch has to add the boundary that separates the
  // form's fields.
  return fetch(`${service.url}${path}`, { method: 'POST', headers: { Authorization: `Bearer ${access_token}` }, body })
}

const offer = async (player: string, gameName: string, file: File) => {
  const session = await signInAs(service.url, `email|player-${player}`)
  const answer = await send('/api/games/process-icons', session, { gameName, file, executable: 'rime.exe' })
  return (await read<{ outcome: string }>(answer)).outcome
}

/** The address of the game's icon that desktops get. */
async function shownIcon(name: string) {
  // This is asked without a session. The result is undefined if no icon may be shown for the name.
  const answer = await callAs(service.url, 'POST /api/games/external/search/batch?unmatchedIcons=true', undefined, [
    name,
  ])
  return (await read<Record<string, { iconUrl: string }>>(answer))[name]?.iconUrl
}

const staff = (route: string, body?: unknown) => callAs(service.url, route, kestrel, body)
async function newest() {
  const { items } = await read<{ items: Record<string, string>[] }>(await staff('GET /api/management/game-icons'))
  // Relies on the list being sorted newest first.
  return items[0]!
}

test('what staff decide about an icon applies to all desktops', async () => {
  const [red, blue] = [await picture('red.png', 'red', '600x600'), await picture('blue.png', 'blue', '48x48')]
  expect(await offer('mirelle', 'Rime & Reason', red)).toBe('ACCEPTED')
  // The same bytes from a second player count as agreement, which gives the agreementCount of 1
  // below. A different picture changes nothing.
  expect(await offer('brandt', 'Rime & Reason', red)).toBe('AGREED')
  expect(await offer('tamsin', 'Rime & Reason', blue)).toBe('HAS_ICON')
  const icon = await newest()
  expect(icon).toMatchObject({ displayName: 'Rime & Reason', submittedByDisplayName: 'mirelle', agreementCount: 1 })
  expect(await shownIcon('rime and reason')).toBeUndefined()
  expect(await shownIcon('Rime & Reason')).toBe(icon.iconUrl)
  const shown = Buffer.from(await (await fetch(icon['iconUrl'] ?? '')).arrayBuffer())
  // The red picture was sent with 600 pixels a side and is reduced to the limit of 256 × 256.
  expect(pngSquareSize(shown), 'as large as icons are shown').toBe(256)

  const address = `/api/management/game-icons/${icon.gameProcessIconId}`
  await staff(`POST ${address}/reject`)
  expect(await shownIcon('Rime & Reason')).toBeUndefined()
  // The first refusal comes from the game's rejected status, the second from the digest of the red
  // picture, which is blocked for every name.
  expect(await offer('tamsin', 'Rime & Reason', blue)).toBe('REFUSED')
  expect(await offer('tamsin', 'Another Game', red)).toBe('REFUSED')
  // Reopening removes the rejected record, so the blue picture counts as the first one for this
  // game.
  await staff(`POST ${address}/reopen`)
  expect(await offer('tamsin', 'Rime & Reason', blue)).toBe('ACCEPTED')

  const { gameProcessIconId } = await newest()
  await staff(`PATCH /api/management/game-icons/${gameProcessIconId}`, { linkedExternalGameId: 'game-60' })
  const game = await callAs(service.url, 'GET /api/games/external/game-60')
  expect(await read(game)).toMatchObject({ iconUrl: (await newest()).iconUrl })
})

// The first picture isn't square and the second is below 32 pixels a side, so both leave the icon
// ACTIVE. The third is converted from WebP and locks the icon.
test.each([
  ['wide.jpg', '64x40', 422, 'ACTIVE'],
  ['tiny.gif', '16x16', 422, 'ACTIVE'],
  ['square.webp', '64x64', 204, 'LOCKED'],
])('a picture that staff upload, %s of %s, answers %i', async (name, size, status, outcome) => {
  // Each case offers an icon under its own name, so that newest returns a fresh one.
  await offer('mirelle', `A game with ${name}`, await picture(`offered-${name}.png`, 'yellow', '48x48'))
  const { gameProcessIconId } = await newest()
  const file = await picture(name, 'green', size)
  const answer = await send(`/api/management/game-icons/${gameProcessIconId}/image`, kestrel, { file })
  expect(answer.status).toBe(status)
  expect(await newest()).toMatchObject({ status: outcome })
})
