import { useAnalyticsTracking } from '../../core/analytics/engagement.ts'
import { useClipPlayer } from '../../widgets/player/use-clip-player.ts'
import { usePostsApi } from './posts-api.ts'

type PlayerArguments = Parameters<typeof useClipPlayer>

interface PostPlayerOptions extends NonNullable<PlayerArguments[1]> {
  /** The film's place in the post, from 0. */
  slide?: () => number
}

/** Plays a film of a post. How long it is watched counts for the post. */
export function usePostPlayer(
  video: PlayerArguments[0],
  postId: () => string,
  { slide = () => 0, ...options }: PostPlayerOptions = {},
) {
  const { getPostById } = usePostsApi()
  return useClipPlayer(video, {
    ...options,
    async renew() {
      const answer = await getPostById(postId())
      return answer.status === 'ok' ? answer.data.media[slide()]?.mediaLink : undefined
    },
    watch: () => ({ entityId: postId(), entityType: 'POST' }),
    reportWatch: useAnalyticsTracking().trackWatchTime,
  })
}
