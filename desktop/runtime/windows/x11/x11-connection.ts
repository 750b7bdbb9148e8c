import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Rectangle } from '../../runtime.ts'

/** The few requests of the X Window System that place and dress windows of another program, our browser. */
export interface X11Connection {
  readonly root: number
  atom(name: string): Promise<number>
  /** The property's raw value; empty when the window has none. */
  property(window: number, name: string): Promise<Buffer>
  /** The property as the list of numbers that it mostly is. */
  numbers(window: number, name: string): Promise<number[]>
  setProperty(window: number, name: string, type: string, values: readonly number[]): Promise<void>
  /** What the server fills a window with where its program has not drawn yet; without a colour, what was there stays. */
  setBackground(window: number, color: number | undefined): void
  /** Asks the window manager for something about a window. */
  askManager(window: number, message: string, values: readonly number[]): Promise<void>
  children(window: number): Promise<number[]>
  parent(window: number): Promise<number | undefined>
  /** Takes the window off the screen, or puts it there. */
  setMapped(window: number, isMapped: boolean): void
  /** Keeps the window manager from having a say in the window the next time that it is put on the screen. */
  setUnmanaged(window: number): void
  restack(window: number, place: 'top' | 'bottom'): void
  /** Leaves only these parts of a window to be seen, or to take the pointer. False where the server cannot do that. */
  setShape(window: number, kind: 'seen' | 'touched', parts: readonly Rectangle[]): Promise<boolean>
  /**
   * Has the server keep the whole picture of a window, also what others cover or what lies off the screen, until it is
   * let go or this connection ends. False where the server cannot do that.
   */
  keepPicture(window: number): Promise<boolean>
  letPictureGo(window: number): Promise<void>
  /** Where the window's content lies on the whole desktop; undefined when there is no such window. */
  place(window: number): Promise<{ left: number; top: number; width: number; height: number } | undefined>
  close(): void
}

const ChangeWindowAttributes = 2
const BACKGROUND_PICTURE = 1
const BACKGROUND_PIXEL = 2
const OVERRIDE_REDIRECT = 0x200
const MapWindow = 8
const UnmapWindow = 10
const ConfigureWindow = 12
const STACK_MODE = 0x40
const STACK_PLACES = { top: 0, bottom: 1 }
const InternAtom = 16
const ChangeProperty = 18
const GetProperty = 20
const QueryTree = 15
const GetGeometry = 14
const TranslateCoordinates = 40
const SendEvent = 25
const QueryExtension = 98
const ShapeRectangles = 1
const SHAPE_KINDS = { seen: 0, touched: 2 }
const CompositeRedirectWindow = 1
const CompositeUnredirectWindow = 3
const ClientMessage = 33
const SUBSTRUCTURE_EVENTS = 0x180000
const PROPERTY_LONGS = 4096

const longs = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer)
const padded = (length: number) => (length + 3) & ~3

/** The key that lets this user's programs in, from the X authority file; empty where the server asks for none. */
async function readCookie(displayNumber: string) {
  const path = process.env['XAUTHORITY'] ?? join(homedir(), '.Xauthority')
  const file = await readFile(path).catch(() => Buffer.alloc(0))
  for (let at = 0; at + 2 < file.length;) {
    at += 2 // the kind of address
    const [, number, name, data] = Array.from({ length: 4 }, () => {
      const length = file.readUInt16BE(at)
      const value = file.subarray(at + 2, at + 2 + length)
      at += 2 + length
      return value
    })
    if (name?.toString() === 'MIT-MAGIC-COOKIE-1' && (number?.length === 0 || number?.toString() === displayNumber)) {
      return { name, data: data ?? Buffer.alloc(0) }
    }
  }
  return { name: Buffer.alloc(0), data: Buffer.alloc(0) }
}

function greeting({ name, data }: { name: Buffer; data: Buffer }) {
  const request = Buffer.alloc(12 + padded(name.length) + padded(data.length))
  request.write('l') // little-endian numbers from here on
  request.writeUInt16LE(11, 2)
  request.writeUInt16LE(name.length, 6)
  request.writeUInt16LE(data.length, 8)
  name.copy(request, 12)
  data.copy(request, 12 + padded(name.length))
  return request
}

/** Takes whole messages off the stream; `sizeOf` says how long the first one is, once its head is there. */
function readMessages(
  socket: Socket,
  headSize: () => number,
  sizeOf: (head: Buffer) => number,
  take: (m: Buffer) => void,
) {
  let pending = Buffer.alloc(0)
  socket.on('data', (chunk: Buffer) => {
    pending = Buffer.concat([pending, chunk])
    while (pending.length >= headSize()) {
      const size = sizeOf(pending)
      if (pending.length < size) return
      const message = pending.subarray(0, size)
      pending = pending.subarray(size)
      take(message)
    }
  })
}

/** Undefined where no X server of this machine answers. */
export async function connectX11(): Promise<X11Connection | undefined> {
  const number = /^(?:unix)?:(\d+)/.exec(process.env['DISPLAY'] ?? '')?.[1]
  if (number === undefined) return undefined
  const socket = connect(`/tmp/.X11-unix/X${number}`)
  try {
    await once(socket, 'connect')
  } catch {
    return undefined
  }

  const waiting = new Map<number, (reply: Buffer | undefined) => void>()
  const atoms = new Map<string, Promise<number>>()
  let sequence = 0
  let greeted: ((answer: Buffer) => void) | undefined
  const firstAnswer = new Promise<Buffer | undefined>((resolve) => {
    greeted = resolve
    socket.once('close', () => resolve(undefined))
  })

  const sizeOf = (head: Buffer) => {
    if (greeted) return 8 + head.readUInt16LE(6) * 4
    return head[0] === 1 ? 32 + head.readUInt32LE(4) * 4 : 32
  }
  readMessages(
    socket,
    () => (greeted ? 8 : 32),
    sizeOf,
    (message) => {
      if (greeted) {
        greeted(message)
        greeted = undefined
        return
      }
      const isReply = message[0] === 1
      if (!isReply && message[0] !== 0) return
      const id = message.readUInt16LE(2)
      waiting.get(id)?.(isReply ? message : undefined)
      waiting.delete(id)
      if (waiting.size === 0) socket.unref()
    },
  )
  socket.on('error', () => {})
  socket.on('close', () => {
    for (const resolve of waiting.values()) resolve(undefined)
    waiting.clear()
  })

  socket.write(greeting(await readCookie(number)))
  const answer = await firstAnswer
  if (answer?.[0] !== 1) {
    socket.destroy()
    return undefined
  }
  const vendorLength = answer.readUInt16LE(24)
  const formatCount = answer.readUInt8(29)
  const root = answer.readUInt32LE(40 + padded(vendorLength) + 8 * formatCount)

  socket.unref()

  function send(opcode: number, detail: number, body: Buffer) {
    const request = Buffer.alloc(4 + padded(body.length))
    request.writeUInt8(opcode, 0)
    request.writeUInt8(detail, 1)
    request.writeUInt16LE(request.length / 4, 2)
    body.copy(request, 4)
    sequence = (sequence + 1) & 0xffff
    if (!socket.destroyed) socket.write(request)
    return sequence
  }
  function ask(opcode: number, detail: number, body: Buffer): Promise<Buffer | undefined> {
    if (socket.destroyed) return Promise.resolve(undefined)
    socket.ref() // the connection keeps the process alive only while an answer is due
    return new Promise((resolve) => waiting.set(send(opcode, detail, body), resolve))
  }

  function atom(name: string) {
    let known = atoms.get(name)
    if (!known) {
      const body = Buffer.concat([Buffer.from(Uint16Array.of(name.length, 0).buffer), Buffer.from(name)])
      known = ask(InternAtom, 0, body).then((reply) => reply?.readUInt32LE(8) ?? 0)
      atoms.set(name, known)
    }
    return known
  }

  const extensions = new Map<string, Promise<number | undefined>>()
  /** The number that an extension's requests begin with; undefined where the server does not have it. */
  function findExtension(name: 'SHAPE' | 'Composite') {
    let opcode = extensions.get(name)
    if (!opcode) {
      const body = Buffer.concat([Buffer.from(Uint16Array.of(name.length, 0).buffer), Buffer.from(name)])
      opcode = ask(QueryExtension, 0, body).then((reply) => (reply?.[8] === 1 ? reply[9] : undefined))
      extensions.set(name, opcode)
    }
    return opcode
  }

  async function property(window: number, name: string) {
    const reply = await ask(GetProperty, 0, longs(window, await atom(name), 0, 0, PROPERTY_LONGS))
    if (!reply) return Buffer.alloc(0)
    return reply.subarray(32, 32 + (reply.readUInt32LE(16) * (reply[1] ?? 0)) / 8)
  }

  return {
    root,
    atom,
    property,
    async numbers(window, name) {
      const value = await property(window, name)
      return Array.from({ length: Math.floor(value.length / 4) }, (_, index) => value.readUInt32LE(index * 4))
    },
    async setProperty(window, name, type, values) {
      const head = longs(window, await atom(name), await atom(type), 32, values.length)
      send(ChangeProperty, 0, Buffer.concat([head, longs(...values)]))
    },
    setBackground(window, color) {
      const background = color === undefined ? [BACKGROUND_PICTURE, 0] : [BACKGROUND_PIXEL, color]
      send(ChangeWindowAttributes, 0, longs(window, ...background))
    },
    async askManager(window, message, values) {
      const event = Buffer.alloc(32)
      event.writeUInt8(ClientMessage, 0)
      event.writeUInt8(32, 1)
      event.writeUInt32LE(window, 4)
      event.writeUInt32LE(await atom(message), 8)
      values.forEach((value, index) => event.writeInt32LE(value | 0, 12 + index * 4))
      send(SendEvent, 0, Buffer.concat([longs(root, SUBSTRUCTURE_EVENTS), event]))
    },
    async children(window) {
      const reply = await ask(QueryTree, 0, longs(window))
      if (!reply) return []
      return Array.from({ length: reply.readUInt16LE(16) }, (_, index) => reply.readUInt32LE(32 + index * 4))
    },
    async parent(window) {
      return (await ask(QueryTree, 0, longs(window)))?.readUInt32LE(12)
    },
    setMapped: (window, isMapped) => void send(isMapped ? MapWindow : UnmapWindow, 0, longs(window)),
    setUnmanaged: (window) => void send(ChangeWindowAttributes, 0, longs(window, OVERRIDE_REDIRECT, 1)),
    restack: (window, place) => void send(ConfigureWindow, 0, longs(window, STACK_MODE, STACK_PLACES[place])),
    async setShape(window, kind, parts) {
      const opcode = await findExtension('SHAPE')
      if (opcode === undefined) return false
      const corners = parts.map(({ x, y, width, height }) => Buffer.from(Int16Array.of(x, y, width, height).buffer))
      send(opcode, ShapeRectangles, Buffer.concat([longs(SHAPE_KINDS[kind] << 8, window, 0), ...corners]))
      return true
    },
    async keepPicture(window) {
      const opcode = await findExtension('Composite')
      if (opcode === undefined) return false
      send(opcode, CompositeRedirectWindow, longs(window, 0))
      return true
    },
    async letPictureGo(window) {
      const opcode = await findExtension('Composite')
      if (opcode !== undefined) send(opcode, CompositeUnredirectWindow, longs(window, 0))
    },
    async place(window) {
      const [size, origin] = await Promise.all([
        ask(GetGeometry, 0, longs(window)),
        ask(TranslateCoordinates, 0, longs(window, root, 0)),
      ])
      if (!size || !origin) return undefined
      const [left, top] = [origin.readInt16LE(12), origin.readInt16LE(14)]
      return { left, top, width: size.readUInt16LE(16), height: size.readUInt16LE(18) }
    },
    close: () => void socket.destroy(),
  }
}
