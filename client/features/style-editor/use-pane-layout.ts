import { computed, reactive, shallowRef, toValue, type MaybeRefOrGetter } from 'vue'
import { clamp } from '../../../shared/clamp.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { readStoredJson, writeStored } from '../../core/stored-values.ts'

/** The sizes of the editor's panes, in pixels. */

export interface PaneSizes {
  sidebar: number
  inspector: number
  /** Null while it has its default share of the height. */
  dock: number | null
}
export type Pane = keyof PaneSizes

const STORED_AS = 'kestova.styleEditor.layout'
const USUAL: PaneSizes = { sidebar: 192, inspector: 340, dock: null }
export const PANE_MIN: Readonly<Record<Pane, number>> = { sidebar: 168, inspector: 300, dock: 140 }
const SIDEBAR_MAX = 380
const INSPECTOR_MAX = 560
const STAGE_MIN = { width: 360, height: 200 }
const DOCK_SHARE = 0.38
/** Above this height, a tall window gives the rest to the stage, unless the player has changed it. */
const DOCK_ENOUGH = 400

/** Panes keep their minimum size, even if the window is too small for all of them. */
const within = (value: number, pane: Pane, most: number) => clamp(value, PANE_MIN[pane], Math.max(PANE_MIN[pane], most))

/** Fits the panes into a window of this size. A size of 0 isn't known yet. */
export function fitPanes(wanted: PaneSizes, bodyWidth: number, centreHeight: number) {
  const roomBeside = (pane: number) => (bodyWidth > 0 ? bodyWidth - pane - STAGE_MIN.width : Infinity)
  const sidebarMost = (inspector: number) => Math.min(SIDEBAR_MAX, roomBeside(inspector))
  const sidebar = bodyWidth > 0 ? within(wanted.sidebar, 'sidebar', sidebarMost(wanted.inspector)) : wanted.sidebar
  const inspectorMost = Math.min(INSPECTOR_MAX, roomBeside(sidebar))
  const inspector = bodyWidth > 0 ? within(wanted.inspector, 'inspector', inspectorMost) : wanted.inspector
  const dockMost = centreHeight - STAGE_MIN.height
  const usualDock = Math.min(centreHeight * DOCK_SHARE, DOCK_ENOUGH)
  const dock = centreHeight > 0 ? within(wanted.dock ?? usualDock, 'dock', dockMost) : wanted.dock
  const most: Record<Pane, number> = {
    sidebar: Math.max(PANE_MIN.sidebar, sidebarMost(inspector)),
    inspector: Math.max(PANE_MIN.inspector, inspectorMost),
    dock: Math.max(PANE_MIN.dock, dockMost),
  }
  return { sidebar, inspector, dock, most }
}

function readSizes(): PaneSizes {
  const stored = readStoredJson(STORED_AS)
  const sizes = isRecord(stored) ? stored : {}
  const sizeOf = <Usual extends number | null>(pane: Pane, usual: Usual) =>
    Number.isFinite(sizes[pane]) ? (sizes[pane] as number) : usual
  return {
    sidebar: sizeOf('sidebar', USUAL.sidebar),
    inspector: sizeOf('inspector', USUAL.inspector),
    dock: sizeOf('dock', USUAL.dock),
  }
}

export function usePaneLayout(bodyWidth: MaybeRefOrGetter<number>, centreHeight: MaybeRefOrGetter<number>) {
  const wanted = shallowRef(readSizes())
  const sizes = computed(() => fitPanes(wanted.value, toValue(bodyWidth), toValue(centreHeight)))

  function keep(pane: Pane, size: number | null) {
    wanted.value = { ...wanted.value, [pane]: size }
    writeStored(STORED_AS, JSON.stringify(wanted.value))
  }

  return reactive({
    sizes,
    resize: (pane: Pane, size: number) => keep(pane, clamp(size, PANE_MIN[pane], sizes.value.most[pane])),
    reset: (pane: Pane) => keep(pane, USUAL[pane]),
  })
}
