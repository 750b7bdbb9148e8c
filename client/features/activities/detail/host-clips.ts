import { api, optionalAuthJsonConfig, path } from '../../../core/service/http.ts'
import { quietly } from '../../../core/service/quiet.ts'

export interface HostClip {
  readonly clipId: string
  readonly url: string
  readonly title: string
  readonly thumbnailUrl: string
  readonly viewCount: number
}

/** A host without clips and a failure look the same: there is nothing to show. */
export const getHostClips = (userId: string): Promise<readonly HostClip[]> =>
  quietly(
    api.get<readonly HostClip[]>(path`/api/users/${userId}/integrations/twitch/clips`, optionalAuthJsonConfig()),
    'Error fetching Twitch clips:',
    () => [],
  )
