/*
 * Keeps the markers of the open clip in line with what the host has stored, and lets the player
 * add, rename and remove custom ones. Each edit picks the custom markers out of the full list,
 * builds a new list from them and passes it to save, which sends the whole set under the clip's id
 * and then takes over the markers in the answer. Nothing is changed locally beforehand, so a
 * failed call leaves the display as it was. Indices that come in or go out count in the full list,
 * with the other categories included.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { ClipMarker, LibraryClip, UserMarker } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'

const MAX_USER_MARKERS = 50
export const MAX_MARKER_LABEL = 24

const isUserMarker = ({ category }: ClipMarker) => category === 'custom'

export const userMarkersOf = (markers: readonly ClipMarker[] = []): UserMarker[] =>
  markers.filter(isUserMarker).map(({ atSec, label }) => ({ atSec, ...(label && { label }) }))

/** The first free name, counting on from the number of existing entries. */
export function nextFreeName(existing: readonly { label?: string }[], nameOf: (n: number) => string): string {
  const taken = new Set(existing.map(({ label }) => label))
  let n = existing.length + 1
  // With "Marker 1" and "Marker 3" the count starts at 3, which is taken, so the result is "Marker
  // 4"; the gap at 2 isn't filled. nameOf must give a different name for each n, or the loop
  // doesn't end.
  while (taken.has(nameOf(n))) n += 1
  return nameOf(n)
}

/** A marker at this time with the next free name. Undefined if the clip already has the most markers allowed. */
export function nextUserMarker(
  existing: readonly UserMarker[],
  atSec: number,
  nameOf: (n: number) => string,
): Required<UserMarker> | undefined {
  return existing.length < MAX_USER_MARKERS ? { atSec, label: nextFreeName(existing, nameOf) } : undefined
}

export type ClipMarkers = ReturnType<typeof useClipMarkers>

/** The markers of the open clip. A change is shown once the host has stored it. */
export function useClipMarkers(clip: () => LibraryClip | undefined) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const markers = shallowRef<readonly ClipMarker[]>([])
  const isSaving = ref(false)
  /** The index of the marker whose name is being edited. */
  const editing = ref<number>()

  // The id is watched as well, so that markers saved for one clip disappear when the next clip has
  // none in its record either.
  watch(
    () => [clip()?.id, clip()?.markers] as const,
    ([, next]) => (markers.value = next ?? []),
    { immediate: true },
  )
  // An index would point to an unrelated marker in another clip. New markers for the same clip
  // don't close the name field.
  watch(
    () => clip()?.id,
    () => (editing.value = undefined),
  )

  async function save(next: readonly UserMarker[]): Promise<boolean> {
    const id = clip()?.id
    const media = getBridge()?.media
    if (!id || !media) return false
    isSaving.value = true
    // A rejected call becomes undefined, so it is reported like a refusal and isSaving is reset.
    const answer = await media.setUserMarkers(id, next).catch(() => undefined)
    isSaving.value = false
    if (!answer?.ok) toast.showError(t('pages.captures.markers.failed'))
    // Another clip may have been opened during the call, and its markers must not be replaced by
    // this answer.
    if (!answer?.ok || clip()?.id !== id) return false
    markers.value = answer.markers ?? []
    return true
  }

  async function add(atSec: number) {
    const existing = userMarkersOf(markers.value)
    const marker = nextUserMarker(existing, atSec, (n) => t('pages.captures.markers.defaultLabel', { n }))
    if (!marker || !(await save([...existing, marker]))) return
    // The answer can hold markers of other categories too, so the new one is looked up by its time
    // and its name, which no other custom marker had.
    const place = markers.value.findIndex(
      (each) => isUserMarker(each) && each.atSec === marker.atSec && each.label === marker.label,
    )
    if (place >= 0) editing.value = place
  }

  /** An empty text removes the marker's name, undefined removes the marker. */
  async function change(index: number, label: string | undefined) {
    editing.value = undefined
    const marker = markers.value[index]
    // A missing name counts as empty, so leaving the field unchanged sends nothing. A removal
    // passes, because undefined equals neither.
    if (!marker || label === (marker.label ?? '')) return
    // Converts the index into one among custom markers only. In the list custom, kill, custom,
    // index 2 becomes 1. The index must belong to a custom marker.
    const place = userMarkersOf(markers.value.slice(0, index + 1)).length - 1
    const changed = userMarkersOf(markers.value)
    const { atSec } = marker
    changed.splice(place, 1, ...(label === undefined ? [] : [{ atSec, ...(label && { label }) }]))
    await save(changed)
  }

  return reactive({
    all: markers,
    isSaving,
    editing,
    edited: computed(() => (editing.value === undefined ? undefined : markers.value[editing.value])),
    add,
    rename: (index: number, label: string) => change(index, label.trim()),
    remove: (index: number) => change(index, undefined),
  })
}
