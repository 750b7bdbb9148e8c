import { interface as service, type MessageBus, Variant } from 'dbus-next'
import type { TrayMenuItem, TrayOptions } from '../runtime.ts'
import { callOnBus } from './bus-call.ts'

/** The two objects by which Linux desktops show a program's icon and its menu. */

const READ = { access: 'read' } as const
const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/MenuBar'

/** An entry of the menu on the bus: its id, its properties and the entries below it. */
type Layout = [id: number, properties: Record<string, Variant>, children: Variant<Layout>[]]

class TrayItem extends service.Interface {
  readonly #onOpen: () => void
  readonly Category = 'ApplicationStatus'
  readonly Id = 'kestova'
  readonly Status = 'Active'
  readonly ItemIsMenu = false
  readonly Menu = MENU_PATH
  readonly Title: string
  readonly IconName: string
  readonly ToolTip: [icon: string, pixels: [], title: string, text: string]

  constructor({ iconPath, tooltip, onOpen }: TrayOptions) {
    super('org.kde.StatusNotifierItem')
    this.#onOpen = onOpen
    this.Title = tooltip
    this.IconName = iconPath
    this.ToolTip = [iconPath, [], tooltip, '']
  }
  Activate(_x: number, _y: number) {
    this.#onOpen()
  }
  SecondaryActivate(_x: number, _y: number) {
    this.#onOpen()
  }
}
TrayItem.configureMembers({
  properties: {
    Category: { signature: 's', ...READ },
    Id: { signature: 's', ...READ },
    Title: { signature: 's', ...READ },
    Status: { signature: 's', ...READ },
    IconName: { signature: 's', ...READ },
    ToolTip: { signature: '(sa(iiay)ss)', ...READ },
    ItemIsMenu: { signature: 'b', ...READ },
    Menu: { signature: 'o', ...READ },
  },
  methods: {
    Activate: { inSignature: 'ii' },
    SecondaryActivate: { inSignature: 'ii' },
  },
})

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

class TrayMenu extends service.Interface {
  readonly Version = 3
  readonly Status = 'normal'
  #items: readonly TrayMenuItem[] = []
  #revision = 1

  constructor() {
    super('com.canonical.dbusmenu')
  }
  setItems(items: readonly TrayMenuItem[]) {
    this.#items = items
    this.#revision++
    this.LayoutUpdated()
  }
  #layout(id: number): Layout {
    const item = this.#items[id - 1]
    if (item) return [id, propertiesOf(item), []]
    const children = this.#items.map((_item, index) => new Variant('(ia{sv}av)', this.#layout(index + 1)))
    return [0, { 'children-display': new Variant('s', 'submenu') }, children]
  }
  GetLayout(parent: number, _depth: number, _names: string[]) {
    return [this.#revision, this.#layout(parent)]
  }
  GetGroupProperties(ids: number[], _names: string[]) {
    const wanted = ids.length > 0 ? ids : this.#items.map((_item, index) => index + 1)
    return wanted.map((id) => this.#layout(id).slice(0, 2))
  }
  Event(id: number, event: string, _data: unknown, _time: number) {
    if (event === 'clicked') this.#items[id - 1]?.onClick?.()
  }
  AboutToShow(_id: number) {
    return false
  }
  LayoutUpdated() {
    return [this.#revision, 0]
  }
}
TrayMenu.configureMembers({
  properties: { Version: { signature: 'u', ...READ }, Status: { signature: 's', ...READ } },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    Event: { inSignature: 'isvu' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
  },
  signals: { LayoutUpdated: { signature: 'ui' } },
})

const nameOnBus = `org.kde.StatusNotifierItem-${process.pid}-1`

/** The panel shows what it is told of, and forgets it when it starts again. */
export async function tellPanel(bus: MessageBus): Promise<void> {
  await callOnBus(bus, {
    destination: 'org.kde.StatusNotifierWatcher',
    path: '/StatusNotifierWatcher',
    interface: 'org.kde.StatusNotifierWatcher',
    member: 'RegisterStatusNotifierItem',
    signature: 's',
    body: [nameOnBus],
  })
}

export async function showTrayItem(bus: MessageBus, options: TrayOptions) {
  const menu = new TrayMenu()
  bus.export(ITEM_PATH, new TrayItem(options))
  bus.export(MENU_PATH, menu)
  await bus.requestName(nameOnBus, 0)
  await tellPanel(bus)
  return menu
}
