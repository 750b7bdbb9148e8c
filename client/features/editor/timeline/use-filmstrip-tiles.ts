/*
 * Loads sharper images for the visible part of a timeline and lists them as positioned tiles. A
 * change of step, view or loader schedules a run, which waits out the debounce and the request in
 * flight, then loads the due windows one after another. Answers go into a reactive map that the
 * computed list reads, so a stored tile appears without waiting for the rest. A run counter stops
 * runs that were replaced, and a second number marks where the current source began.
 */
import { useElementSize } from '@vueuse/core'
import { computed, onScopeDispose, shallowReactive, watch, type Ref } from 'vue'
import { tileStepSec, tileWindows, type TileWindow } from './filmstrip-tiles.ts'
import { timeToPercent, type Span } from './span.ts'
import type { FilmstripTile } from './TimelineFilmstrip.vue'

const DEBOUNCE_MS = 150
const MAX_TILES = 80
const RETRY_AFTER_MS = 15_000

export type FilmstripLoader = (startSec: number, endSec: number, frames: number) => Promise<string | null | undefined>

interface LoadedTile extends Span {
  stepSec: number
  src: string
}

export interface FilmstripTilesOptions {
  /** The element of the timeline. */
  lane: Ref<HTMLElement | null | undefined>
  load: () => FilmstripLoader | undefined
  durationSec: () => number
  view: () => Span
  /** Changes when another recording or file is shown. */
  source: () => unknown
}

/** Draws sharper frames over the strip of a zoomed timeline, with one request at a time. */
export function useFilmstripTiles({ lane, load, durationSec, view, source }: FilmstripTilesOptions) {
  const { width, height } = useElementSize(lane)
  const loaded = shallowReactive(new Map<string, LoadedTile>())
  const failedAt = new Map<string, number>()
  const stepSec = computed(() => tileStepSec(durationSec(), view(), { width: width.value, height: height.value }))

  let pass = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let inFlight: Promise<unknown> = Promise.resolve()

  function keep(key: string, tile: LoadedTile) {
    // A Map iterates in insertion order, so the first key is the tile stored longest ago. It goes
    // before the new one is added, which keeps the map at 80 tiles or fewer.
    const [oldest] = loaded.keys()
    if (loaded.size >= MAX_TILES && oldest !== undefined) loaded.delete(oldest)
    loaded.set(key, tile)
    failedAt.delete(key)
  }

  // A window that never failed counts as failed at -Infinity and is due at once. No timer retries
  // a failed one: a later run has to come across it after the 15 seconds.
  const isDue = ({ key }: TileWindow) =>
    !loaded.has(key) && Date.now() - (failedAt.get(key) ?? -Infinity) >= RETRY_AFTER_MS

  async function fill(me: number) {
    await inFlight
    // Read after the wait, so that the run uses the step and loader of now, not those of when it
    // was scheduled.
    const [step, loader] = [stepSec.value, load()]
    if (step === undefined || !loader) return
    for (const tile of tileWindows(durationSec(), view(), step)) {
      if (me !== pass) return
      if (!isDue(tile)) continue
      // The catch turns a failure into undefined. Without it, the next run's wait on `inFlight`
      // would throw.
      const request = loader(tile.startSec, tile.endSec, tile.frames).catch(() => undefined)
      inFlight = request
      const src = await request
      // A run that was merely replaced by a newer view still stores its answer, and stops at the
      // next window. Only an answer for an earlier source is dropped.
      if (me !== pass && isStale(me)) return
      if (src) keep(tile.key, { startSec: tile.startSec, endSec: tile.endSec, stepSec: step, src })
      else failedAt.set(tile.key, Date.now())
    }
  }

  /** The number of the first run for the current recording. Results of earlier runs are ignored. */
  let firstOfSource = 0
  const isStale = (me: number) => me < firstOfSource

  function schedule() {
    clearTimeout(timer)
    pass += 1
    const me = pass
    timer = setTimeout(() => void fill(me), DEBOUNCE_MS)
  }

  watch(
    source,
    () => {
      loaded.clear()
      failedAt.clear()
      schedule()
      // Must follow `schedule`, which raises `pass`: the run just scheduled is then the first
      // valid one.
      firstOfSource = pass
    },
    { flush: 'sync' },
  )
  watch([stepSec, () => view().startSec, () => view().endSec, load], schedule, { immediate: true })
  onScopeDispose(() => {
    clearTimeout(timer)
    pass += 1
    firstOfSource = pass
  })

  const tiles = computed<FilmstripTile[]>(() => {
    const [step, duration, { startSec, endSec }] = [stepSec.value, durationSec(), view()]
    if (step === undefined || !(duration > 0)) return []
    // Keeps tiles as coarse as the current step or coarser: at a step of 2 s, tiles of 2 s and 4 s
    // stay and one of 1 s is left out. The coarsest come first in the list.
    return [...loaded]
      .filter(([, tile]) => tile.stepSec >= step * 0.99 && tile.startSec < endSec && tile.endSec > startSec)
      .toSorted(([, a], [, b]) => b.stepSec - a.stepSec)
      .map(([key, tile]) => ({
        key,
        src: tile.src,
        left: timeToPercent(tile.startSec, duration),
        width: ((tile.endSec - tile.startSec) / duration) * 100,
      }))
  })

  return { tiles }
}
