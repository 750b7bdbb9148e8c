import { useEventListener, useResizeObserver } from '@vueuse/core'
import { inject, type InjectionKey, onMounted, provide } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'

/** The stored state of each part of the console, by the part's name. */
type Told = ReadonlyMap<string, unknown>
interface Parts {
  readonly found: Told
  readonly readers: Map<string, () => unknown>
}

/** These pages lead back to the console through a new entry in the history. */
const EDITORS = new Set(['create-blog-post', 'edit-blog-post', 'create-job-posting', 'edit-job-posting'])

const consoleParts: InjectionKey<Parts> = Symbol('consoleParts')
let left: { readonly leftFor: string; readonly isEditor: boolean; readonly told: Told } | undefined

function isReturning() {
  const { back, forward } = (history.state ?? {}) as { back?: unknown; forward?: unknown }
  return left !== undefined && (forward === left.leftFor || (left.isEditor && back === left.leftFor))
}

function keep<Part>({ found, readers }: Parts, name: string, read: () => Part) {
  readers.set(name, read)
  return found.get(name) as Part | undefined
}

/** Restores the console's state when the user comes back to it, also from an editor that was opened there. */
export function provideConsolePlace() {
  const parts: Parts = { found: (isReturning() && left?.told) || new Map(), readers: new Map() }
  left = undefined
  provide(consoleParts, parts)
  onBeforeRouteLeave(({ fullPath: leftFor, name: to }) => {
    const told = new Map([...parts.readers].map(([name, read]) => [name, read()]))
    left = { leftFor, isEditor: EDITORS.has(String(to)), told }
  })
  return <Part>(name: string, read: () => Part) => keep(parts, name, read)
}

/** Returns what `read` returned when the console was left last. Undefined on a new visit. */
export function useKeptPart<Part>(name: string, read: () => Part): Part | undefined {
  const parts = inject(consoleParts, undefined)
  return parts && keep(parts, name, read)
}

/** A section, and the distance from the window's top to its start. */
export interface Spot {
  readonly id: string
  readonly top: number
}

/** The section at which the reader is. */
export const spotAmong = (sections: Iterable<Element>): Spot | undefined =>
  Array.from(sections, (section) => ({ id: section.id, top: section.getBoundingClientRect().top })).findLast(
    ({ top }) => top < window.innerHeight / 2,
  )

const SETTLING_MS = 3000

/** Scrolls back to a section, and keeps it in place while others load, unless the reader scrolls. */
export function useReturnTo(spot: Spot | undefined) {
  if (!spot) return
  onMounted(() => {
    const { stop } = useResizeObserver(document.body, () => {
      const top = document.getElementById(spot.id)?.getBoundingClientRect().top ?? spot.top
      window.scrollBy(0, top - spot.top)
    })
    useEventListener(window, ['wheel', 'touchstart', 'pointerdown', 'keydown'], stop, { passive: true })
    setTimeout(stop, SETTLING_MS)
  })
}
