const DEFAULT_COVER = '/DefaultCover.png'

/** Pictures of games, with a cover of our own for those that have none. */
export const useGameImage = () => ({
  getGameImage: (coverUrl?: string | null, iconUrl?: string | null) => iconUrl || coverUrl || DEFAULT_COVER,

  /** For an image's error event. */
  handleImageError({ target }: Event) {
    if (!(target instanceof HTMLImageElement) || target.dataset['coverFallbackApplied']) return
    target.dataset['coverFallbackApplied'] = 'true'
    target.src = DEFAULT_COVER
  },
})
