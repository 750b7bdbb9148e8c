/*
 * Adds, replaces and changes the sounds of the draft pack, and keeps the library resolving those
 * that the pack uses. Replacing takes two steps: `startReplacing` notes the selected sound, and
 * the next `add` puts the pick in its place instead of appending one. Both ways end with that
 * sound selected.
 */
import { computed, reactive, ref, watch, type Ref } from 'vue'
import { clampText } from '../../../shared/moments.ts'
import { ELEMENT_NAME_MAX, MAX_PACK_SOUNDS, type PackSound, type StylePack } from '../../../shared/style-packs/pack.ts'
import { soundKey } from '../../../shared/style-packs/timing.ts'
import { addMomentRule, addSound } from './document/pack-edits.ts'
import { setAtPath } from './document/set-at-path.ts'
import type { DockTab } from './dock-tab.ts'
import type { StyleSounds } from './library/use-style-sounds.ts'
import type { SoundPick } from './sidebar/sound-folders.ts'
import type { Selection } from './use-selection.ts'

const nameOf = ({ name }: { name: string }) => clampText(name, ELEMENT_NAME_MAX).trim()

export function useSoundEdits(draft: Ref<StylePack>, selection: Selection, dock: Ref<DockTab>, library: StyleSounds) {
  /** The sound that the player wants to replace. */
  const replacedId = ref<string>()
  watch(
    () => selection.soundId,
    (id) => {
      // Selecting another sound gives up the replacement, so a later pick can't overwrite a sound
      // that is no longer selected.
      if (id !== replacedId.value) replacedId.value = undefined
    },
  )

  const refs = computed(() => draft.value.sounds.map(({ sound }) => sound))
  // Watching the joined keys instead of the list means that renaming a sound doesn't resolve
  // everything again.
  watch(
    () => refs.value.map(soundKey).join(),
    () => library.resolve(refs.value),
    { immediate: true },
  )
  const resolvedOf = ({ sound }: PackSound) => library.resolved.get(soundKey(sound))

  /** Replaces a sound, but keeps a name that the player has given it. */
  function replace(sound: PackSound, pick: SoundPick) {
    // Has to be read before `sound.sound` changes, because the lookup goes by that reference.
    const before = resolvedOf(sound)
    if (!before || nameOf(before) === sound.name) sound.name = nameOf(pick)
    sound.sound = pick.ref
    return sound
  }

  return reactive({
    resolved: computed(() => selection.sound && resolvedOf(selection.sound)),
    isFull: computed(() => replacedId.value === undefined && draft.value.sounds.length >= MAX_PACK_SOUNDS),
    add(pick: SoundPick) {
      const replaced = draft.value.sounds.find(({ id }) => id === replacedId.value)
      const sound = replaced ? replace(replaced, pick) : addSound(draft.value, pick.ref, nameOf(pick))
      library.remember(pick)
      replacedId.value = undefined
      if (sound) selection.selectSound(sound.id)
    },
    change(path: string, value: unknown) {
      if (selection.sound) setAtPath(selection.sound, path, value)
    },
    startReplacing: () => (replacedId.value = selection.soundId),
    stopReplacing: () => (replacedId.value = undefined),
    addRule() {
      if (selection.soundId === undefined) return
      addMomentRule(draft.value, selection.soundId)
      dock.value = 'rules'
    },
  })
}
