import type { DevtoolsSession, Protocol } from '../browser/devtools.ts'
import type { UnwrittenStorage } from './unwritten-storage.ts'

/** What a window's page keeps for as long as the window is open, such as a sign-in that was begun. */
export type PageMemory = Map<string, string>

/**
 * Restores the session storage of the window's earlier page, and keeps a copy from then on. For the browser, each page
 * that it opens is a new window with an empty one. Of the local storage, it restores what a crash of the browser has
 * taken.
 */
export async function keepMemory(
  session: DevtoolsSession,
  origin: string,
  memory: PageMemory,
  unwritten: UnwrittenStorage | undefined,
): Promise<void> {
  function note({ isLocalStorage, securityOrigin }: Protocol.DOMStorage.StorageId, key: string, value: string | null) {
    if (securityOrigin !== origin) return
    if (isLocalStorage) unwritten?.note({ [key]: value })
    else if (value === null) memory.delete(key)
    else memory.set(key, value)
  }
  const noteItem = ({ storageId, key, newValue }: Protocol.DOMStorage.DomStorageItemAddedEvent) =>
    note(storageId, key, newValue)
  session.on('DOMStorage.domStorageItemAdded', noteItem)
  session.on('DOMStorage.domStorageItemUpdated', noteItem)
  session.on('DOMStorage.domStorageItemRemoved', ({ storageId, key }) => note(storageId, key, null))
  session.on('DOMStorage.domStorageItemsCleared', ({ storageId }) => {
    if (!storageId.isLocalStorage && storageId.securityOrigin === origin) memory.clear()
  })

  const source = `if (self === top && origin === ${JSON.stringify(origin)}) {
    for (const [key, value] of ${JSON.stringify([...memory])}) sessionStorage.setItem(key, value)
    for (const [key, value] of ${JSON.stringify(Object.entries(unwritten?.lost ?? {}))})
      if (value === null) localStorage.removeItem(key)
      else localStorage.setItem(key, value)
  }`
  const [{ identifier }] = await Promise.all([
    session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    session.send('DOMStorage.enable'),
  ])
  // Later documents of the window find it where it is.
  const unsubscribe = session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId || frame.securityOrigin !== origin) return
    unsubscribe()
    unwritten?.putBack()
    void session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(() => {})
  })
}
