import { replaysOneTimePrompts } from '../../core/one-time-prompts.ts'
import { writeStored } from '../../core/stored-values.ts'

/** One step of a guided tour. Elements are found by their `data-tour` attribute. */
export interface TourStep {
  target: string
  /** Used if the target doesn't exist. */
  fallback?: string
  title: string
  body: string
  /** Runs when the step begins, to open what it explains. */
  enter?: () => void
}

function isTourSeen(key: string): boolean {
  try {
    return localStorage.getItem(key) === '1'
  } catch {
    return true // otherwise, the tour would start every time
  }
}

export const markTourSeen = (key: string) => writeStored(key, '1')

export const shouldShowTour = (key: string) => !isTourSeen(key) || replaysOneTimePrompts()
