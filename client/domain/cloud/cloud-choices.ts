import { readonly, ref, shallowRef } from 'vue'
import type { AnsweredClipCloudChoices, ClipCloudChoices } from '../../../shared/bridge/settings.ts'
import { getBridge } from '../../core/build.ts'
import { failureText } from '../../core/service/http.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'

const NO_CHOICES: AnsweredClipCloudChoices = {
  answered: false,
  autoImport: false,
  autoDeleteLocal: false,
  screenshotAutoImport: false,
  screenshotAutoDeleteLocal: false,
}

const choices = shallowRef(NO_CHOICES)
/** False until the choices have really been read. A failed read doesn't mean that the player has said no. */
const loaded = ref(false)
/** Only the desktop app keeps choices, and only for players who are signed in. */
const available = ref(false)
/**
 * Whether the automatic upload may report a failure. It does so once, until it has succeeded or another player signs
 * in.
 */
const mayTellFailure = ref(true)
let owner: string | undefined

function reset(userId?: string) {
  owner = userId
  choices.value = NO_CHOICES
  loaded.value = available.value = false
  mayTellFailure.value = true
}
onSessionEnd('cloud choices', reset)

/** Stores an answer, unless another player has signed in meanwhile. */
async function take(userId: string, answer: Promise<AnsweredClipCloudChoices>, failure: string): Promise<boolean> {
  try {
    const stored = await answer
    if (owner !== userId) return false
    choices.value = stored
    loaded.value = true
    return true
  } catch (error) {
    console.error(failure, failureText(error))
    return false
  }
}

/** What the player wants to happen with captures and the cloud, one record a player. */
export function useClipCloudChoices() {
  const settings = getBridge()?.settings

  return {
    choices: readonly(choices),
    loaded: readonly(loaded),
    available: readonly(available),
    mayTellFailure,
    async load(userId: string | undefined) {
      if (userId !== owner) reset(userId)
      available.value = settings !== undefined && userId !== undefined
      if (!settings || !userId) loaded.value = true
      else await take(userId, settings.getClipCloudChoices(userId), 'Failed to read the clip cloud choices:')
    },
    /** False when they could not be saved. */
    save: async (userId: string, wanted: ClipCloudChoices): Promise<boolean> =>
      settings !== undefined &&
      take(userId, settings.setClipCloudChoices(userId, wanted), 'Failed to save the clip cloud choices:'),
  }
}
export type CloudChoices = ReturnType<typeof useClipCloudChoices>
