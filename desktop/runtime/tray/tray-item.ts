/*
 * Puts the icon and its menu on the session bus as two objects and announces them to the panel.
 * The panel then calls back: a click on the icon runs onOpen, and the menu is read with GetLayout.
 * Clicks on entries arrive as Event or EventGroup. The current items live inside createTrayMenu;
 * setItems replaces them and signals a new revision, so that the panel reads the layout again.
 */
import { defineInterface, type MessageBus, Variant } from 'dbus-native'
import type { TrayMenuItem, TrayOptions } from '../runtime.ts'

/** The two objects by which Linux desktops show a program's icon and its menu. */

const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/MenuBar'

/** An entry of the menu on the bus: its id, its properties and the entries below it. */
type Layout = [id: number, properties: Record<string, Variant>, children: Variant<Layout>[]]

const fixed = (type: string, value: unknown) => ({ type, value, access: 'read' }) as const

function createTrayItem({ iconPath, tooltip, onOpen }: TrayOptions) {
  // The panel passes a position on the screen, which isn't needed here.
  const open = { in: { x: 'i', y: 'i' }, handler: () => onOpen() }
  return defineInterface({
    name: 'org.kde.StatusNotifierItem',
    properties: {
      Category: fixed('s', 'ApplicationStatus'),
      Id: fixed('s', 'kestova'),
      Title: fixed('s', tooltip),
      Status: fixed('s', 'Active'),
      IconName: fixed('s', iconPath),
      ToolTip: fixed('(sa(iiay)ss)', [iconPath, [], tooltip, '']),
      ItemIsMenu: fixed('b', false),
      Menu: fixed('o', MENU_PATH),
    },
    methods: { Activate: open, SecondaryActivate: open },
  })
}

/**
 * A separator carries nothing but its type. A label such as "my_file" is sent as "my__file", so
 * that the panel shows it with its underscore.
 */
function propertiesOf({ label, kind, checked }: TrayMenuItem): Record<string, Variant> {
  if (kind === 'separator') return { type: new Variant('s', 'separator') }
  const properties = { label: new Variant('s', (label ?? '').replaceAll('_', '__')) } // one underscore marks a key
  if (kind !== 'checkbox') return properties
  return {
    ...properties,
    'toggle-type': new Variant('s', 'checkmark'),
    'toggle-state': new Variant('i', checked ? 1 : 0),
  }
}

function createTrayMenu() {
  let items: readonly TrayMenuItem[] = []
  let revision = 1

  // An entry's id is its place plus one, because 0 stands for the menu itself. With three items,
  // layoutOf(0) finds no item at -1 and lists the children 1, 2 and 3; layoutOf(2) answers
  // items[1].
  function layoutOf(id: number): Layout {
    const item = items[id - 1]
    if (item) return [id, propertiesOf(item), []]
    const children = items.map((_item, index) => new Variant('(ia{sv}av)', layoutOf(index + 1)))
    return [0, { 'children-display': new Variant('s', 'submenu') }, children]
  }

  // Other events, and entries without onClick, have no effect.
  function hear(id: number, event: string) {
    if (event === 'clicked') items[id - 1]?.onClick?.()
  }

  const menu = defineInterface({
    name: 'com.canonical.dbusmenu',
    properties: { Version: fixed('u', 3), Status: fixed('s', 'normal') },
    methods: {
      GetLayout: {
        in: { parent: 'i', depth: 'i', names: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        // The asked depth and property names aren't heeded: the menu has one level and is answered
        // whole.
        handler: ({ parent }: { parent: number }) => ({ revision, layout: layoutOf(parent) }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', names: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler({ ids }: { ids: number[] }) {
          // An empty list asks for all entries.
          const wanted = ids.length > 0 ? ids : items.map((_item, index) => index + 1)
          // Drops the children, which the declared type of the answer has no room for.
          return wanted.map((id) => layoutOf(id).slice(0, 2))
        },
      },
      Event: {
        in: { id: 'i', event: 's', data: 'v', time: 'u' },
        handler: ({ id, event }: { id: number; event: string }) => hear(id, event),
      },
      // Most panels tell and ask several things at once.
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { unknownIds: 'ai' },
        handler({ events }: { events: [id: number, event: string][] }) {
          for (const [id, event] of events) hear(id, event)
          return []
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { needsUpdate: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { updatesNeeded: 'ai', unknownIds: 'ai' },
        handler: () => ({ updatesNeeded: [], unknownIds: [] }),
      },
    },
    signals: { LayoutUpdated: { args: { revision: 'u', parent: 'i' } } },
  })

  return {
    menu,
    // The items and the revision change before the signal, so a panel that asks at once gets the
    // new menu. The 0 says that everything below the root may have changed.
    setItems(newItems: readonly TrayMenuItem[]) {
      items = newItems
      revision++
      menu.emit['LayoutUpdated']?.(revision, 0)
    },
  }
}

/**
 * The process id keeps two running copies of the program apart.
 */
const nameOnBus = `org.kde.StatusNotifierItem-${process.pid}-1`

/** Registers the icon with the panel, now and whenever the panel has been restarted. */
export async function tellPanel(bus: MessageBus): Promise<void> {
  await bus.invoke({
    destination: 'org.kde.StatusNotifierWatcher',
    path: '/StatusNotifierWatcher',
    interface: 'org.kde.StatusNotifierWatcher',
    member: 'RegisterStatusNotifierItem',
    signature: 's',
    body: [nameOnBus],
  })
}

/**
 * Both objects must be on the bus before the panel hears the name, since it may read them at once.
 */
export async function showTrayItem(bus: MessageBus, options: TrayOptions) {
  const { menu, setItems } = createTrayMenu()
  await bus.export(ITEM_PATH, createTrayItem(options))
  await bus.export(MENU_PATH, menu)
  await bus.requestName(nameOnBus, 0)
  await tellPanel(bus)
  return { setItems }
}
