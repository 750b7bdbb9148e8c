/*
 * Spawns one child process for each tray icon and talks to it over Node's IPC channel. Requests
 * carry the icon and the menu to the child, and its replies report an opening or the place of a
 * clicked entry. The click handlers stay in this process, because functions can't be sent as
 * messages.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { nodeCommand } from '../../processes/node-command.ts'
import type { TrayMenuItem, TrayOptions } from '../runtime.ts'
import type { TrayPlace } from './tray.ts'

/** What the icon's process is told; its menu is known by the places of its entries. */
export type TrayRequest =
  | { kind: 'show'; iconPath: string; tooltip: string }
  | { kind: 'menu'; items: readonly Omit<TrayMenuItem, 'onClick'>[] }
export type TrayReply = { kind: 'open' } | { kind: 'clicked'; place: number }

const program = fileURLToPath(new URL('tray-process.windows.ts', import.meta.url))

/**
 * Node raises an error when a closed channel is disconnected again, hence the check.
 */
const end = (child: ChildProcess) => child.connected && child.disconnect()

/** The icon runs in a process of its own, because on Windows an open menu blocks its whole process. */
export async function findTrayPlace(): Promise<TrayPlace> {
  const running = new Set<ChildProcess>()

  function createTray({ iconPath, tooltip, onOpen }: TrayOptions) {
    let items: readonly TrayMenuItem[] = []
    const { command, args } = nodeCommand(program)
    const child = spawn(command, args, { stdio: ['ignore', 'ignore', 'inherit', 'ipc'], windowsHide: true })
    running.add(child)
    child.on('error', (error) => console.warn('[tray] the icon could not be shown', error))
    child.on('exit', () => running.delete(child))
    // A place without an entry, or an entry without a handler, does nothing.
    child.on('message', (reply: TrayReply) => {
      if (reply.kind === 'open') onOpen()
      else items[reply.place]?.onClick?.()
    })
    const tell = (request: TrayRequest) => child.connected && child.send(request)
    tell({ kind: 'show', iconPath, tooltip })
    return {
      setMenu(newItems: readonly TrayMenuItem[]) {
        // Replies are looked up in this list, so it must keep the order that is sent: place 1 runs
        // the second entry's onClick.
        items = newItems
        tell({ kind: 'menu', items: newItems.map(({ onClick: _, ...item }) => item) })
      },
      destroy: () => void end(child),
    }
  }

  return { createTray, close: () => running.forEach(end) }
}
