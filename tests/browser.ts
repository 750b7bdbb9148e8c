import { join } from 'node:path'
import { findBrowser, isSnap } from '../desktop/runtime/browser/find-browser.ts'

/** `npm test` puts a browser here if this machine has none for tests. */
export const fetchedBrowser = join(import.meta.dirname, '..', '.cache', 'test-browser')

/** The browser for tests. It is never a snap, which couldn't read the temporary folders of tests. */
export function findTestBrowser(): string {
  const browser = findBrowser()
  return browser && !isSnap(browser) ? browser : fetchedBrowser
}
