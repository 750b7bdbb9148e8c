import { useAnalyticsTracking } from '../../core/analytics/engagement.ts'
import { useClipPlayer } from '../../widgets/player/use-clip-player.ts'

type PlayerArguments = Parameters<typeof useClipPlayer>

/** Plays the film of a post. How long it is watched counts for the post. */
export const usePostPlayer = (video: PlayerArguments[0], postId: () => string, options: PlayerArguments[1] = {}) =>
  useClipPlayer(video, {
    ...options,
    watch: () => ({ entityId: postId(), entityType: 'POST' }),
    reportWatch: useAnalyticsTracking().trackWatchTime,
  })
