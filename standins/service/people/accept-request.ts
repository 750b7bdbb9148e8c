import type { Service } from '../topics.ts'
import type { FollowRequest, Player } from './records.ts'

/** Accepts a follow request, and notifies the player who sent it. */
export function acceptRequest(
  { follows, notifications }: Pick<Service, 'follows' | 'notifications'>,
  player: Player,
  request: FollowRequest,
) {
  notifications.withdrawRequest(request.requestId)
  follows.accept(request)
  notifications.notify(request.followerId, {
    type: 'CONNECTION_ACCEPTED',
    notice: 'requestAccepted',
    actorId: player.userId,
  })
}
