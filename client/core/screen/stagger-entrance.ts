import { motionReduced } from './motion.ts'

const STEP_MS = 50

/** For a list's `before-enter`: of several cards that come at once, each gets a little more delay in `--stagger`. */
export function useStaggerEntrance(stepMs = STEP_MS) {
  let position = 0
  let frame = 0

  return (element: Element) => {
    const delay = motionReduced() ? 0 : position * stepMs
    ;(element as HTMLElement).style.setProperty('--stagger', `${delay}ms`)
    position += 1
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => (position = 0))
  }
}
