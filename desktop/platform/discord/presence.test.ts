/*
 * Tests the presence and the connection over real sockets, against a small server that speaks
 * Discord's frames. Each test gets a new server and folder; the server records frames and sockets
 * in `discord`, where `refuse` switches its answers to errors. The first test goes through the
 * presence, the others open connections directly. As answers arrive later, the tests wait for
 * frames or events before they check.
 */
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDiscordConnection } from './connection.ts'
import { createFrameReader, encodeFrame, Opcode, type Frame } from './frames.ts'
import { createDiscordPresence, type DiscordPresence } from './presence.ts'

/** The other end: a Discord that answers every request, or refuses it. */
let discord: { server: Server; pipe: string; frames: Frame[]; sockets: Socket[]; refuse: boolean }
let folder: string
let presence: DiscordPresence
let enabled: boolean

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestova-discord-'))
  // Windows pipes have a namespace of their own, so the random folder's name, stripped to word
  // characters, makes this one unique. Elsewhere it is a socket file inside the folder and goes
  // away with it.
  const pipe = process.platform === 'win32' ? `\\\\?\\pipe\\${folder.replaceAll(/\W/g, '')}` : join(folder, 'ipc')
  const server = createServer((socket) => {
    discord.sockets.push(socket)
    const answer = createFrameReader((frame) => {
      discord.frames.push(frame)
      const { nonce } = frame.payload as { nonce?: string }
      const ready = { cmd: 'DISPATCH', evt: 'READY', data: {} }
      // False when nothing is refused; spreading false into the answer adds no fields.
      const refusal = discord.refuse && { evt: 'ERROR', data: { message: 'no' } }
      if (frame.opcode === Opcode.handshake) socket.write(encodeFrame(Opcode.frame, ready))
      if (frame.opcode === Opcode.frame)
        socket.write(encodeFrame(Opcode.frame, { cmd: 'SET_ACTIVITY', nonce, ...refusal }))
    })
    socket.on('data', answer).on('error', () => {})
  })
  discord = { server, pipe, frames: [], sockets: [], refuse: false }
  await once(server.listen(pipe), 'listening')
  enabled = true
  presence = createDiscordPresence({
    applicationId: '1234567890123456789',
    logoUrl: 'https://kestova.example/logo.png',
    siteUrl: 'https://kestova.example',
    // Read at each call, so a test can switch the setting by assigning the variable.
    isEnabled: () => enabled,
    now: () => 5_000,
    // Nobody listens on the first pipe, so opening must get past a failed attempt.
    openConnection: (options) => openDiscordConnection({ ...options, pipes: [join(folder, 'nobody'), pipe], pid: 77 }),
  })
})
afterEach(async () => {
  presence.stop()
  // A server finishes closing only when its connections have ended, so they are destroyed first.
  for (const socket of discord.sockets) socket.destroy()
  discord.server.close()
  await rm(folder, { recursive: true, force: true })
})

const activities = () =>
  discord.frames
    .filter(({ opcode }) => opcode === Opcode.frame)
    .map(({ payload }) => (payload as { args: { pid: number; activity?: { details: string } } }).args)

test('shows the game once, follows its name, and clears when the setting goes off', async () => {
  presence.setSession({ game: ' Sample ' })
  await vi.waitFor(() => expect(activities()).toHaveLength(1))
  expect(discord.frames[0]).toEqual({ opcode: Opcode.handshake, payload: { v: 1, client_id: '1234567890123456789' } })
  expect(activities()[0]).toMatchObject({
    pid: 77,
    activity: { details: 'Clipping Sample', timestamps: { start: 5_000 } },
  })

  // Nothing has changed, so this must send nothing. An extra frame would appear in the counts or
  // in the last check.
  presence.refresh()
  presence.setSession({ game: 'n'.repeat(200) })
  await vi.waitFor(() => expect(activities()).toHaveLength(2))
  // `Clipping ` has 9 characters; with 118 letters and the ellipsis that makes 128, the limit.
  expect(activities()[1]?.activity?.details).toBe(`Clipping ${'n'.repeat(118)}…`)

  // Listens before the setting goes off, so that the event cannot be missed.
  const closed = once(discord.sockets[0] as Socket, 'close')
  enabled = false
  presence.refresh()
  await closed
  // After the two activities comes one request without any: the presence is cleared before the
  // connection closes.
  expect(activities().slice(2)).toEqual([{ pid: 77 }])
})

test('a ping is answered, a refusal and a corrupt frame end the connection', async () => {
  const connection = await openDiscordConnection({ applicationId: '1', pipes: [discord.pipe] })
  const [socket] = discord.sockets
  socket?.write(encodeFrame(Opcode.ping, { beat: 3 }))
  await vi.waitFor(() => expect(discord.frames).toContainEqual({ opcode: Opcode.pong, payload: { beat: 3 } }))
  discord.refuse = true
  // The refusal rejects this request alone; the socket stays open for the corrupt frame below.
  await expect(connection.setActivity()).rejects.toThrow('no')

  const reason = new Promise((resolve) => connection.onClose(resolve))
  // A header with opcode 1 and, as a signed number, length -1.
  socket?.write(Buffer.from([1, 0, 0, 0, 255, 255, 255, 255]))
  expect(await reason).toBe('Discord sent a corrupt frame')
  await expect(connection.setActivity()).rejects.toThrow('the Discord connection is closed')
})

test('without Discord, and with one that never answers, opening fails', async () => {
  // Shorter than the default of 5 seconds, which is also Vitest's usual limit for a test.
  const options = { applicationId: '1', timeoutMs: 1000 }
  await expect(openDiscordConnection({ ...options, pipes: [join(folder, 'nobody')] })).rejects.toThrow(
    'Discord is not running',
  )
  const silent = createServer(() => {})
  await once(silent.listen(`${discord.pipe}-silent`), 'listening')
  const opening = openDiscordConnection({ ...options, pipes: [`${discord.pipe}-silent`] })
  await expect(opening).rejects.toThrow('Discord did not answer the handshake')
  silent.close()
})
