/*
 * Loads, searches and changes the events that save a clip, and finds the text for a paused game.
 * `toggle` and `setKillCount` both pass their bridge call to `save`, which replaces the whole list
 * with the answer. The list is not touched before that, so a failed change has nothing to undo.
 */
import { computed, ref, shallowRef } from 'vue'
import type { AutoClipTriggerView } from '../../../../shared/bridge/settings.ts'
import type { PauseReason, TriggerOption } from '../../../../shared/game-events/triggers.ts'
import type { MomentCategory } from '../../../../shared/moments.ts'
import { getBridge } from '../../../core/build.ts'

/** Which events of each game save a clip automatically. Only one change is saved at a time. */
export function useAutoCaptureEvents() {
  const settings = getBridge()?.settings
  const games = shallowRef<AutoClipTriggerView>([])
  const search = ref('')
  const isSaving = ref(false)

  const found = computed(() => {
    const wanted = search.value.trim().toLowerCase()
    return games.value.filter(({ name }) => name.toLowerCase().includes(wanted))
  })

  // Without a bridge, `answer` is undefined and the list stays. A rejection is only logged, so
  // callers don't have to catch it.
  async function save(answer: Promise<AutoClipTriggerView> | undefined, what: string) {
    isSaving.value = true
    try {
      games.value = (await answer) ?? games.value
    } catch (error) {
      console.warn(`[settings] could not save the ${what}`, error)
    }
    isSaving.value = false
  }

  return {
    games,
    search,
    found,
    isSaving,
    async load() {
      games.value = (await settings?.getAutoClipTriggers().catch(() => undefined)) ?? []
    },
    toggle({ owGameId, offered, armed }: TriggerOption, trigger: MomentCategory) {
      // Keeps an event if exactly one is true: it is armed, or it is the toggled one. With
      // 'clutch' armed, toggling 'ace' gives both, and toggling 'clutch' gives none. Filtering
      // `offered` also keeps the game's order.
      const wanted = offered.filter((each) => armed.includes(each) !== (each === trigger))
      return save(settings?.setAutoClipTriggers(owGameId, wanted), 'auto-capture events')
    },
    setKillCount: ({ owGameId }: TriggerOption, count: number) =>
      save(settings?.setAutoClipKillCount(owGameId, count), 'kill count'),
  }
}

/**
 * The first row with a matching reason wins, so 'stopped' hides 'update'. A reason without a row
 * gives undefined, too.
 */
const PAUSES: readonly (readonly [text: string, reasons: readonly PauseReason[]])[] = [
  ['stopped', ['red', 'disabled']],
  ['update', ['gep-too-old']],
  ['unsupported', ['not-supported']],
]

/** The key of the text that says why a game reports no events; undefined if it does. */
export const pauseTextOf = ({ paused }: TriggerOption): string | undefined =>
  PAUSES.find(([, reasons]) => reasons.some((reason) => paused?.reasons.includes(reason)))?.[0]
