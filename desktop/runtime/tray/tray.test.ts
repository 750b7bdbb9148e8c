import { interface as service, sessionBus, Variant } from 'dbus-next'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { findProgram } from '../../processes/find-program.ts'
import { callOnBus } from './bus-call.ts'
import { findTrayPlace } from './tray.ts'

/** Stands in for a desktop's panel. */
class Watcher extends service.Interface {
  readonly names: string[] = []
  constructor() {
    super('org.kde.StatusNotifierWatcher')
  }
  RegisterStatusNotifierItem(name: string) {
    this.names.push(name)
  }
}
Watcher.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: 's' } } })

test.runIf(findProgram('dbus-daemon'))('the icon and its menu work on a desktop with a place for them', async () => {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [address] = (await once(daemon.stdout, 'data')) as [Buffer]
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address.toString().trim())
  expect(await findTrayPlace()).toBeUndefined()

  const panel = sessionBus()
  const watcher = new Watcher()
  panel.export('/StatusNotifierWatcher', watcher)
  const search = findTrayPlace(10_000)
  await delay(100)
  await panel.requestName('org.kde.StatusNotifierWatcher', 0)
  const place = await search
  const onOpen = vi.fn<() => void>()
  const onQuit = vi.fn<() => void>()
  const tray = place?.createTray({ iconPath: '/icons/icon.png', tooltip: 'Kestova', onOpen })
  tray?.setMenu([{ label: 'Open' }, { kind: 'separator' }, { label: 'Quit Kestova', onClick: onQuit }])
  const name = await vi.waitUntil(() => watcher.names[0])

  const onItem = { destination: name, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
  await callOnBus(panel, { ...onItem, member: 'Activate', signature: 'ii', body: [0, 0] })
  expect(onOpen).toHaveBeenCalledOnce()

  const onMenu = { destination: name, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
  const layout = await callOnBus(panel, { ...onMenu, member: 'GetLayout', signature: 'iias', body: [0, -1, []] })
  expect(JSON.stringify(layout)).toMatch(/"Open".*"separator".*"Quit Kestova"/)
  const click = [3, 'clicked', new Variant('s', ''), 0]
  await callOnBus(panel, { ...onMenu, member: 'Event', signature: 'isvu', body: click })
  expect(onQuit).toHaveBeenCalledOnce()

  await panel.releaseName('org.kde.StatusNotifierWatcher')
  await panel.requestName('org.kde.StatusNotifierWatcher', 0)
  await vi.waitFor(() => expect(watcher.names).toEqual([name, name]))

  place?.close()
  panel.disconnect()
  daemon.kill()
  vi.unstubAllEnvs()
})
