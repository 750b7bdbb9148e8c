// What the client remembers on this machine. Nothing may depend on it: storage can be full, switched off or garbled.

/** The session's belongs to one tab, and ends with it. It outlives a reload, and a crash of the browser. */
type Area = 'localStorage' | 'sessionStorage'

export function readStored(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? undefined
  } catch {
    return undefined
  }
}

export function readStoredJson(key: string, area: Area = 'localStorage'): unknown {
  try {
    return JSON.parse(window[area].getItem(key) ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

export function writeStored(key: string, text: string, area: Area = 'localStorage') {
  try {
    window[area].setItem(key, text)
  } catch {
    // The next visit begins without it.
  }
}

export function forgetStored(key: string, area: Area = 'localStorage') {
  try {
    window[area].removeItem(key)
  } catch {
    // It was never kept.
  }
}

export function storedKeys(start: string, area: Area = 'localStorage'): readonly string[] {
  try {
    return Object.keys(window[area]).filter((key) => key.startsWith(start))
  } catch {
    return []
  }
}
