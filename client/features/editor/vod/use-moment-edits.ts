/*
 * Changes the pins and moment names of the open recording. Each change goes through the session's
 * `edit`, which gets the new fields for the record together with the call that stores them at the
 * host. Pins are sent as a whole list, names one at a time.
 */
import { computed, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { defined } from '../../../../shared/defined.ts'
import { clampText } from '../../../../shared/moments.ts'
import { MAX_MOMENT_LABEL, MAX_VOD_PINS, type VodPin } from '../../../../shared/records/vod.ts'
import { getBridge } from '../../../core/build.ts'
import { nextFreeName } from '../markers/use-clip-markers.ts'
import type { StreamSession } from './use-stream-session.ts'

/** The player's own markers in a recording, and the names that they give to its moments. */
export function useMomentEdits({ record, edit }: StreamSession) {
  const { t } = useI18n()
  const isPinning = ref(false)
  const pins = computed(() => record.value?.pins ?? [])

  async function setPins(next: readonly VodPin[]): Promise<boolean> {
    isPinning.value = true
    // An empty list is written as undefined in the record and as null to the host.
    const isDone = await edit({ pins: next.length > 0 ? [...next] : undefined }, async (id) =>
      getBridge()?.vod?.setPins(id, next.length > 0 ? next : null),
    )
    isPinning.value = false
    return isDone
  }

  return {
    isPinning,
    hasRoomForPin: computed(() => pins.value.length < MAX_VOD_PINS),
    /** Returns the new marker's id once it is stored. */
    async addPin(atSec: number): Promise<string | undefined> {
      // The list sent is built from the current pins, so a second pin is turned down while one is
      // still being stored.
      if (!record.value || isPinning.value || pins.value.length >= MAX_VOD_PINS) return undefined
      const label = nextFreeName(pins.value, (n) => t('pages.captures.markers.defaultLabel', { n }))
      // Rounded to whole milliseconds: 9.12345 becomes 9.123.
      const pin = { id: `pin-${crypto.randomUUID()}`, offsetSec: Math.round(atSec * 1000) / 1000, label }
      return (await setPins([...pins.value, pin])) ? pin.id : undefined
    },
    removePin: (pinId: string) => setPins(pins.value.filter(({ id }) => id !== pinId)),

    /** Without a text, the moment gets its original name back. */
    async rename(momentId: string, text: string) {
      // Trimmed again after clamping, because the cut can fall right behind a space. A text of
      // nothing but spaces ends up as undefined here and as null for the host.
      const label = clampText(text.trim(), MAX_MOMENT_LABEL).trim() || undefined
      const labels = defined({ ...record.value?.momentLabels, [momentId]: label })
      await edit(
        { momentLabels: Object.keys(labels).length > 0 ? (labels as Record<string, string>) : undefined },
        async (id) => getBridge()?.vod?.setMomentLabel(id, momentId, label ?? null),
      )
    },
  }
}
