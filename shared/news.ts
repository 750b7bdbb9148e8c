export type Listen<News> = (listener: (news: News) => void) => () => void

/**
 * A list of listeners. `tell` calls all of them, in the order in which they were added. With `onFailure`, one that
 * throws doesn't keep the others from being called.
 */
export function createNews<News = void>(
  onFailure?: (error: unknown) => void,
): { tell(news: News): void; listen: Listen<News> } {
  const listeners = new Set<(news: News) => void>()
  return {
    tell(news) {
      for (const listener of listeners) {
        try {
          listener(news)
        } catch (error) {
          if (!onFailure) throw error
          onFailure(error)
        }
      }
    },
    listen(listener) {
      const own = (news: News) => listener(news)
      listeners.add(own)
      return () => void listeners.delete(own)
    },
  }
}
