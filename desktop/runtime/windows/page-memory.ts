import type { DevtoolsSession, Protocol } from '../browser/devtools.ts'

/** What a window's page keeps for as long as the window is open, such as a sign-in that was begun. */
export type PageMemory = Map<string, string>

/**
 * Restores the session storage of the window's earlier page, and keeps a copy from then on. For the browser, each page
 * that it opens is a new window with an empty one.
 */
export async function keepMemory(session: DevtoolsSession, origin: string, memory: PageMemory): Promise<void> {
  const isOwn = ({ isLocalStorage, securityOrigin }: Protocol.DOMStorage.StorageId) =>
    !isLocalStorage && securityOrigin === origin
  const note = ({ storageId, key, newValue }: Protocol.DOMStorage.DomStorageItemAddedEvent) => {
    if (isOwn(storageId)) memory.set(key, newValue)
  }
  session.on('DOMStorage.domStorageItemAdded', note)
  session.on('DOMStorage.domStorageItemUpdated', note)
  session.on('DOMStorage.domStorageItemRemoved', ({ storageId, key }) => {
    if (isOwn(storageId)) memory.delete(key)
  })
  session.on('DOMStorage.domStorageItemsCleared', ({ storageId }) => {
    if (isOwn(storageId)) memory.clear()
  })

  const source = `if (self === top && origin === ${JSON.stringify(origin)})
    for (const [key, value] of ${JSON.stringify([...memory])}) sessionStorage.setItem(key, value)`
  const [{ identifier }] = await Promise.all([
    session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    session.send('DOMStorage.enable'),
  ])
  // Later documents of the window find it where it is.
  const unsubscribe = session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId || frame.securityOrigin !== origin) return
    unsubscribe()
    void session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(() => {})
  })
}
