import { readStoredJson, writeStored } from '../../../core/stored-values.ts'

const PULLED_KEY = 'kestova.captures.pulled-for-edit.'
const PINNED_KEY = 'kestova.captures.pinnedClips.'

export const pulledForEditKey = (userId: string | undefined) => userId && PULLED_KEY + userId
export const pinnedClipsKey = (userId: string) => PINNED_KEY + userId

/** Reads a stored list of ids. Ignores anything invalid, so that the page always opens. */
export function loadIdList(key: string | undefined): string[] {
  if (!key) return []
  const stored = readStoredJson(key)
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
}

export function saveIdList(key: string | undefined, ids: Iterable<string>) {
  if (key) writeStored(key, JSON.stringify([...ids]))
}

const MOVED_KEY = 'kestova.captures.moved-files.'

/** The files that may be deleted from this PC, with their addresses at the time of the upload. */
export function loadMovedFiles(userId: string | undefined): ReadonlyMap<string, string> {
  const stored = userId && readStoredJson(MOVED_KEY + userId)
  return new Map(stored && typeof stored === 'object' ? Object.entries(stored) : [])
}

export function saveMovedFiles(userId: string | undefined, files: ReadonlyMap<string, string>) {
  if (userId) writeStored(MOVED_KEY + userId, JSON.stringify(Object.fromEntries(files)))
}

export const loadPinnedClips = (userId: string | undefined) => new Set(userId ? loadIdList(pinnedClipsKey(userId)) : [])

export const savePinnedClips = (userId: string | undefined, ids: Iterable<string>) =>
  saveIdList(userId && pinnedClipsKey(userId), ids)
