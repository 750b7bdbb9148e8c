import { Message, type MessageBus } from 'dbus-next'

export interface BusCall {
  destination: string
  path: string
  interface: string
  member: string
  signature?: string
  body?: unknown[]
}

/** Calls an operation of another program on the desktop's bus and answers what it returns. */
export async function callOnBus(bus: MessageBus, call: BusCall): Promise<unknown[]> {
  const reply = await bus.call(new Message(call))
  return reply?.body ?? []
}
