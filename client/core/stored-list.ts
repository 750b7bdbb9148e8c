import { readStoredJson, writeStored } from './stored-values.ts'

/** Things that outlive the page, the newest first. They are read anew each time: another tab may have changed them. */
export function storedList<Entry extends { readonly id: string }>(place: string, isWhole: (entry: Entry) => boolean) {
  function list(): readonly Entry[] {
    const stored = readStoredJson(place)
    return Array.isArray(stored) ? stored.filter((each) => typeof each?.id === 'string' && isWhole(each)) : []
  }

  const others = (id: string) => list().filter((each) => each.id !== id)

  return {
    list,
    keep: (entry: Entry) => writeStored(place, JSON.stringify([entry, ...others(entry.id)])),
    forget: (id: string) => writeStored(place, JSON.stringify(others(id))),
  }
}
