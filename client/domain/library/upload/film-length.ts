const PATIENCE_MS = 10_000

/** How long a film or a sound of this device plays, in seconds; nothing when the browser can't tell. */
export function filmLength(address: string, patienceMs = PATIENCE_MS): Promise<number | undefined> {
  return new Promise((resolve) => {
    const film = document.createElement('video')
    const answer = (seconds?: number) => {
      clearTimeout(timer)
      film.removeAttribute('src')
      film.load()
      resolve(seconds)
    }
    const timer = setTimeout(answer, patienceMs)
    film.addEventListener('loadedmetadata', () =>
      answer(Number.isFinite(film.duration) && film.duration > 0 ? film.duration : undefined),
    )
    film.addEventListener('error', () => film.hasAttribute('src') && answer())
    film.muted = true
    film.preload = 'metadata'
    film.src = address
  })
}
