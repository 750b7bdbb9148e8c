import { beginAttempt, makeAnew } from '../../../core/session/attempts.ts'
import type { NewActivity } from '../../../domain/activities/activities-api.ts'
import { useActivitiesStore } from '../../../domain/activities/activities-store.ts'
import type { Activity } from '../../../domain/activities/activity.ts'

/** Separates the fields that the host can change later from those that never change. */
function partsOf({ externalGameId, privacy, activityType, questions, hostParticipating, ...others }: NewActivity) {
  const { bracketSeedingMode: _, ...fields } = others
  const isTimed = fields.expiresAt !== undefined
  return {
    fields: { description: '', ...fields },
    lasting: { externalGameId, privacy, activityType, questions, hostParticipating, isTimed },
  }
}

/**
 * Creates an activity from a draft once, however often the host tries, and in however many tabs. If an earlier attempt
 * was carried out and only its answer was lost, that activity gets the later changes; if it can't be changed any more,
 * it is replaced.
 */
export async function makeActivity(draftId: string, wanted: NewActivity): Promise<Activity> {
  const activities = useActivitiesStore()
  const { fields, lasting } = partsOf(wanted)
  const attempt = beginAttempt(`activity ${draftId}`, fields)
  const kind = beginAttempt(`activity ${draftId}, for good`, lasting)

  const made = await activities.createActivity(wanted, attempt.requestKey)
  if (kind.hasVaried) {
    const remove = async () => {
      await activities.deleteActivity(made.id)
      return 'removed' as const
    }
    return makeAnew<Activity>([attempt, kind], remove, () => makeActivity(draftId, wanted))
  }
  return attempt.hasVaried ? activities.updateActivity(made.id, fields) : made
}
