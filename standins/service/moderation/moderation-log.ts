import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import { sampleModerationActions } from './samples.ts'

/** An action of staff that concerns a player or their content. */
export interface ModerationAction {
  actionId: string
  moderatorId: string
  actionType: string
  targetUserId: string | null
  targetContentType: string | null
  targetContentId: string | null
  note: string | null
  createdAt: string
}

interface Subject {
  userId?: string | undefined
  contentType?: string
  contentId?: string
  note?: string | null | undefined
}

/** Records all decisions of staff, so that others can see who made them. */
export function createModerationLog({ store, people, now }: { store: Store; people: People; now: () => number }) {
  const actions = store.table<ModerationAction>(
    'moderation-actions',
    ({ actionId }) => actionId,
    sampleModerationActions,
  )

  return {
    /** `actionType` is the name that the console uses, such as `SUSPEND_USER`. */
    add({ userId: moderatorId }: Player, actionType: string, { userId, contentType, contentId, note }: Subject) {
      actions.put({
        actionId: randomUUID(),
        moderatorId,
        actionType,
        targetUserId: userId ?? null,
        targetContentType: contentType ?? null,
        targetContentId: contentId ?? null,
        note: note || null,
        createdAt: new Date(now()).toISOString(),
      })
    },
    newest: () => actions.all().toReversed(),
    view: ({ moderatorId, ...action }: ModerationAction) => ({
      ...action,
      moderator: people.card(moderatorId),
      targetUser: people.card(action.targetUserId ?? undefined),
    }),
  }
}
