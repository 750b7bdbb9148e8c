/*
 * Asks the service for a host's Twitch clips and passes the outcome through readResult.
 */
import { ask } from '../../../core/service/ask.ts'
import { readResult } from '../../../core/service/quiet.ts'

export const getHostClips = (userId: string) =>
  readResult(
    ask('GET /api/users/:userId/integrations/twitch/clips', { userId }, { needs: [{ clipId: '', url: '' }] }),
    'Error fetching Twitch clips:',
  )
