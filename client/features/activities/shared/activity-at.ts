import { useActivitiesApi } from '../../../domain/activities/activities-api.ts'

/** Reads the activity at an address. Later reads find it even if its host has given it another address meanwhile. */
export function activityAt(idOrSlug: string) {
  const { getActivity } = useActivitiesApi()
  let known = idOrSlug
  return async () => {
    const activity = await getActivity(known)
    known = activity.id
    return activity
  }
}
