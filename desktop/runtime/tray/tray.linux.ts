import type { Message, MessageBus } from 'dbus-next'
import { setTimeout as delay } from 'node:timers/promises'
import type { TrayMenuItem } from '../runtime.ts'
import type { BusCall } from './bus-call.ts'
import type { TrayPlace } from './tray.ts'

const PANEL = 'org.kde.StatusNotifierWatcher'
const ANSWER_MS = 1000
const LOOK_AGAIN_MS = 500

const askBus = (member: string, text: string): BusCall => ({
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
  member,
  signature: 's',
  body: [text],
})

const warn = (error: unknown) => console.warn('[tray] the desktop takes no icon', error)

/** The place for icons on a Linux desktop's panel; undefined when this desktop has none, or not in time. */
export async function findTrayPlace(patienceMs: number): Promise<TrayPlace | undefined> {
  if (!process.env['DBUS_SESSION_BUS_ADDRESS']) return undefined
  const { sessionBus } = await import('dbus-next')
  const { callOnBus } = await import('./bus-call.ts')
  const { showTrayItem, tellPanel } = await import('./tray-item.ts')
  const bus = sessionBus()
  const failure = new Promise<false>((resolve) => bus.on('error', () => resolve(false)))

  const hasPanel = () =>
    Promise.race([
      callOnBus(bus, askBus('NameHasOwner', PANEL)).then(
        ([answer]) => answer === true,
        () => false,
      ),
      failure,
      delay(ANSWER_MS, false, { ref: false }),
    ])
  const giveUpAt = performance.now() + patienceMs
  while (!(await hasPanel())) {
    if (performance.now() >= giveUpAt) {
      bus.disconnect()
      return undefined
    }
    await delay(LOOK_AGAIN_MS)
  }

  return {
    createTray(options) {
      let items: readonly TrayMenuItem[] = []
      const showing = showTrayItem(bus, options)
      showing.then((menu) => menu.setItems(items)).catch(warn)
      onPanelStart(bus, () => void tellPanel(bus).catch(warn))
      callOnBus(bus, askBus('AddMatch', `type='signal',member='NameOwnerChanged',arg0='${PANEL}'`)).catch(warn)
      return {
        setMenu(newItems) {
          items = newItems
          void showing.then((menu) => menu.setItems(items)).catch(() => {})
        },
        destroy: () => bus.disconnect(),
      }
    },
    close: () => bus.disconnect(),
  }
}

function onPanelStart(bus: MessageBus, listener: () => void) {
  bus.on('message', ({ member, body: [name, , owner] }: Message) => {
    if (member === 'NameOwnerChanged' && name === PANEL && owner !== '') listener()
  })
}
