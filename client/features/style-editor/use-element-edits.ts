/*
 * Applies the player's changes to the elements and pictures of the shared draft, and keeps the
 * selection and the dock in step with them. The editing functions work on the draft directly, so
 * no result has to be written back. Two actions take a second step: choosing a picture passes
 * through the picker's state, and deleting something with its own rules waits in the removal state
 * for a confirmation.
 */
import { computed, reactive, ref, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { ElementType, StylePack } from '../../../shared/style-packs/pack.ts'
import {
  addElement,
  addImageElement,
  duplicateElement,
  isOnWholeClip,
  moveElement,
  putOnWholeClip,
  removePiece,
  soleTriggerCount,
  takeOffWholeClip,
} from './document/pack-edits.ts'
import { setAtPath } from './document/set-at-path.ts'
import type { DockTab } from './dock-tab.ts'
import type { Selection } from './use-selection.ts'

/** What the player is choosing a picture for. */
type PickerUse = 'add' | 'replace' | 'border'

/** Changes to the elements of a template and to its pictures. */
export function useElementEdits(draft: Ref<StylePack>, selection: Selection, dock: Ref<DockTab>) {
  const { t } = useI18n()
  const word = (key: string, values = {}) => t(`pages.captures.stylePacks.editor.${key}`, values)
  const picker = ref<PickerUse>()
  /** An element or sound that the player must confirm to delete, because rules would be deleted with it. */
  const removal = ref<{ id: string; ruleCount: number }>()

  // Without a rule a new element would never be seen, so it starts with one for the whole clip.
  function showAlways(id: string) {
    putOnWholeClip(draft.value, id)
    selection.selectElement(id)
  }

  function removeNow(id: string) {
    // Has to be looked up before the removal, after which the sound is no longer in the draft.
    const wasSound = draft.value.sounds.some((sound) => sound.id === id)
    removePiece(draft.value, id)
    removal.value = undefined
    // Deleting an element selects the first one left. Deleting a sound leaves the selection alone
    // unless that sound was selected.
    if (!wasSound) selection.selectFirst()
    else if (selection.soundId === id) selection.select(undefined)
  }

  function placeBorder(assetId: string) {
    const { border } = draft.value.facecam
    // A new picture keeps the rounding of the border it replaces. Without an earlier value the
    // field is left out rather than set to undefined.
    const radiusPercent = border && border.kind !== 'none' ? border.radiusPercent : undefined
    draft.value.facecam.border = { kind: 'image', assetId, ...(radiusPercent !== undefined && { radiusPercent }) }
  }

  return reactive({
    picker,
    removal,
    isAlwaysOn: computed(() => selection.elementId !== undefined && isOnWholeClip(draft.value, selection.elementId)),

    // Images are excluded because they need a picture first; they are added by pickImage.
    add(type: Exclude<ElementType, 'image'>) {
      showAlways(addElement(draft.value, type, word(`types.${type}`), word('defaultText')).id)
    },
    change(path: string, value: unknown) {
      if (selection.element) setAtPath(selection.element, path, value)
    },
    move: (id: string, position: number) => moveElement(draft.value, id, position),
    duplicate() {
      const { element } = selection
      const copy = element && duplicateElement(draft.value, element.id, word('copyOf', { name: element.name }))
      if (copy) selection.selectElement(copy.id)
    },
    // Switching to "triggered" also opens the rules, where the player can choose when the element
    // appears.
    show(when: 'always' | 'triggered') {
      const id = selection.elementId
      if (id === undefined) return
      if (when === 'always') putOnWholeClip(draft.value, id)
      else {
        takeOffWholeClip(draft.value, id)
        dock.value = 'rules'
      }
    },
    /** Removes an element or a sound. */
    remove(id: string) {
      // Counts the rules that serve nothing but this piece. With none, it is deleted at once;
      // otherwise only the question is prepared and the draft stays as it is.
      const ruleCount = soleTriggerCount(draft.value, id)
      if (ruleCount > 0) removal.value = { id, ruleCount }
      else removeNow(id)
    },
    // Does nothing while no deletion is waiting.
    confirmRemoval: () => removal.value && removeNow(removal.value.id),

    /** The current picture in the place for which one is being chosen. */
    pickedImageId: computed(() => {
      // The result is undefined while a picture is being added, as there is no current one to
      // mark.
      const { border } = draft.value.facecam
      if (picker.value === 'border') return border?.kind === 'image' ? border.assetId : undefined
      return picker.value === 'replace' && selection.element?.type === 'image' ? selection.element.assetId : undefined
    }),
    pickImage({ id: assetId }: { id: string }) {
      if (picker.value === 'add') showAlways(addImageElement(draft.value, assetId, word('types.image')).id)
      else if (picker.value === 'border') placeBorder(assetId)
      else if (selection.element?.type === 'image') selection.element.assetId = assetId
      // Closes the picker in every case, even if the selected element wasn't an image and nothing
      // was replaced.
      picker.value = undefined
    },
  })
}
