import { replaysOneTimePrompts } from '../../core/one-time-prompts.ts'
import { writeStored } from '../../core/stored-values.ts'

/** One step of a guided tour. Elements are found by their `data-tour` attribute. */
export interface TourStep {
  target: string
  /** Takes the target's place when that isn't there. */
  fallback?: string
  title: string
  body: string
  /** Runs when the step comes up, to open what it points at. */
  enter?: () => void
}

function isTourSeen(key: string): boolean {
  try {
    return localStorage.getItem(key) === '1'
  } catch {
    return true // it would come up every time
  }
}

export const markTourSeen = (key: string) => writeStored(key, '1')

export const shouldShowTour = (key: string) => !isTourSeen(key) || replaysOneTimePrompts()
