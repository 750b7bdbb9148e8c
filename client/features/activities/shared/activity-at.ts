import { httpStatusOf } from '../../../core/service/http.ts'
import { useActivitiesApi } from '../../../domain/activities/activities-api.ts'

/** The ids of the activities that this window has shown, by their addresses at that time. */
const shown = new Map<string, string>()

/**
 * Reads the activity at an address. If its host gives it another address, later reads still find it, also after "Back".
 */
export function activityAt(idOrSlug: string) {
  const { getActivity } = useActivitiesApi()
  let known = idOrSlug

  async function read() {
    try {
      return await getActivity(known)
    } catch (error) {
      const id = shown.get(idOrSlug)
      if (!id || id === known || httpStatusOf(error) !== 404) throw error
      return getActivity(id)
    }
  }

  return async () => {
    const activity = await read()
    known = activity.id
    shown.set(idOrSlug, known)
    return activity
  }
}
