export type Listen<News> = (listener: (news: News) => void) => () => void

/** Tells everybody who listens, in the order in which they came. */
export function createNews<News>(): { tell(news: News): void; listen: Listen<News> } {
  const listeners = new Set<(news: News) => void>()
  return {
    tell(news) {
      for (const listener of listeners) listener(news)
    },
    listen(listener) {
      const own = (news: News) => listener(news)
      listeners.add(own)
      return () => void listeners.delete(own)
    },
  }
}
