/*
 * Plays the panel of a desktop on a private bus and uses the icon as a panel would: it is
 * registered with, clicks, reads the menu and restarts. The first test needs the program
 * dbus-daemon and is skipped without it. The second covers a desktop whose bus address can't be
 * used.
 */
import { defineInterface, sessionBus, Variant } from 'dbus-native'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { findProgram } from '../../processes/find-program.ts'
import { findTrayPlace } from './tray.ts'

const PANEL = 'org.kde.StatusNotifierWatcher'

test.runIf(findProgram('dbus-daemon'))('the icon and its menu work on a desktop with a place for them', async () => {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  // The daemon prints its address once it listens, so this also waits until it is ready.
  const [address] = (await once(daemon.stdout, 'data')) as [Buffer]
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address.toString().trim())
  // The bus works, but no program owns the panel's name yet.
  expect(await findTrayPlace()).toBeUndefined()

  const names: string[] = []
  const watcher = defineInterface({
    name: PANEL,
    methods: {
      RegisterStatusNotifierItem: { in: { name: 's' }, handler: ({ name }: { name: string }) => void names.push(name) },
    },
  })
  const panel = sessionBus({ plainValues: true })
  await panel.export('/StatusNotifierWatcher', watcher)
  // Not awaited, so that the panel appears while the search is under way.
  const search = findTrayPlace(10_000)
  await delay(100)
  // The name comes after the export: the search ends when the name has an owner, and the
  // registration follows.
  await panel.requestName(PANEL, 0)
  const place = await search
  const onOpen = vi.fn<() => void>()
  const onQuit = vi.fn<() => void>()
  const tray = place?.createTray({ iconPath: '/icons/icon.png', tooltip: 'Kestova', onOpen })
  // Set without waiting for the icon to reach the bus, so the menu must survive until then.
  tray?.setMenu([{ label: 'Open' }, { kind: 'separator' }, { label: 'Quit Kestova', onClick: onQuit }])
  const name = await vi.waitUntil(() => names[0])

  const onItem = { destination: name, path: '/StatusNotifierItem' }
  await panel.invoke({
    ...onItem,
    interface: 'org.kde.StatusNotifierItem',
    member: 'Activate',
    signature: 'ii',
    body: [0, 0],
  })
  expect(onOpen).toHaveBeenCalledOnce()
  const all = { interface: 'org.freedesktop.DBus.Properties', member: 'GetAll', signature: 's' }
  expect(await panel.invoke({ ...onItem, ...all, body: ['org.kde.StatusNotifierItem'] })).toMatchObject({
    Menu: '/MenuBar',
    IconName: '/icons/icon.png',
    ToolTip: ['/icons/icon.png', [], 'Kestova', ''],
  })

  const onMenu = { destination: name, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
  const layout = await panel.invoke({ ...onMenu, member: 'GetLayout', signature: 'iias', body: [0, -1, []] })
  expect(JSON.stringify(layout)).toMatch(/"Open".*"separator".*"Quit Kestova"/)
  // Id 3 is "Quit Kestova", the third entry, as ids start at 1. The same four values serve as the
  // whole body of Event and as one entry of EventGroup, hence two clicks below.
  const click = [3, 'clicked', new Variant('s', ''), 0]
  await panel.invoke({ ...onMenu, member: 'Event', signature: 'isvu', body: click })
  await panel.invoke({ ...onMenu, member: 'EventGroup', signature: 'a(isvu)', body: [[click]] })
  expect(onQuit).toHaveBeenCalledTimes(2)

  // Giving up the name and taking it again looks like a restart of the panel. Only the return may
  // cause a registration, so exactly two equal names are expected.
  await panel.releaseName(PANEL)
  await panel.requestName(PANEL, 0)
  await vi.waitFor(() => expect(names).toEqual([name, name]))

  place?.close()
  await panel.close()
  daemon.kill()
  vi.unstubAllEnvs()
})

test('a desktop whose bus is switched off has no place for an icon', async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'disabled:')
  // Keeps the expected warning out of the test's output.
  vi.spyOn(console, 'warn').mockReturnValue()
  expect(await findTrayPlace()).toBeUndefined()
  vi.unstubAllEnvs()
})
