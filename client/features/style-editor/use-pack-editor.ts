/*
 * Creates the editor's state and hands the same draft, selection and dock to the composables that
 * change them, so an edit in one is seen by all. The document supplies the draft, the preview
 * reads its drawable form, and the libraries supply pictures, sounds and fonts. Opening a template
 * clears what belonged to the last one before loading, and sets the selection afterwards.
 */
import { computed, reactive, ref } from 'vue'
import { defaultClipBox } from '../../../shared/style-packs/timing.ts'
import { useUserFonts } from '../../domain/captions/use-user-fonts.ts'
import { previewFrameFor } from '../../domain/style-packs/preview/preview-scene.ts'
import { WIDE } from '../editor/index.ts'
import { useEditorDocument } from './document/editor-document.ts'
import { setAtPath } from './document/set-at-path.ts'
import type { DockTab } from './dock-tab.ts'
import { usePackPictures } from './library/use-pack-pictures.ts'
import { useStyleImages } from './library/use-style-images.ts'
import { useStyleSounds } from './library/use-style-sounds.ts'
import { useSamplePreview } from './preview/use-sample-preview.ts'
import { useElementEdits } from './use-element-edits.ts'
import { useRuleEdits } from './use-rule-edits.ts'
import { useSelection } from './use-selection.ts'
import { useSoundEdits } from './use-sound-edits.ts'

/** A template that is being edited: its document, what is selected in it, and all possible changes. */
export function usePackEditor() {
  const document = useEditorDocument()
  const { draft, drawable } = document
  const dock = ref<DockTab>('timeline')
  // Passed as a getter, so the selection follows when the document puts another object in the
  // draft's place.
  const selection = useSelection(() => draft.value)
  const preview = useSamplePreview(() => drawable.value)
  const images = useStyleImages()
  const soundLibrary = useStyleSounds()
  const { fonts, isListed } = useUserFonts()
  // Not awaited: the editor is usable while the pictures are still loading.
  void images.load()

  /** Sets fields in one part of the template. Undefined removes a field. */
  function patch(part: 'captions' | 'facecam' | 'clip', fields: object) {
    // Each field goes through setAtPath on the current draft, so fields that aren't named keep
    // their values.
    for (const [field, value] of Object.entries(fields)) setAtPath(draft.value[part], field, value)
  }

  async function open(id: string, name: string) {
    // Moments and selection refer to the old template, so they are cleared before the load. The
    // first element can only be selected once the new draft is there.
    preview.forgetMoments()
    selection.select(undefined)
    await document.load(id, name)
    selection.selectFirst()
    // A new template opens on its rules, an existing one on its timeline.
    dock.value = document.isNew.value ? 'rules' : 'timeline'
  }

  function discard() {
    document.discard()
    // The selection holds ids, which can outlive their piece: an element added since the last save
    // is gone after discarding, while its id is still selected.
    const isGone = selection.elementId !== undefined || (selection.soundId !== undefined && !selection.sound)
    // An element that still exists stays selected. Otherwise the first is chosen if the selected
    // piece is gone or the template has elements at all.
    if (!selection.element && (isGone || draft.value.elements.length > 0)) selection.selectFirst()
  }

  // The reactive wrapper unwraps the refs, so users can write editor.dock = 'rules' without
  // .value.
  return reactive({
    document,
    dock,
    selection,
    preview,
    images,
    pictures: usePackPictures(() => draft.value, images),
    /** The height of each picture divided by its width. */
    imageAspects: computed(() =>
      Object.fromEntries(
        images.assets.flatMap(({ id, width, height }) => (width && height ? [[id, height / width]] : [])),
      ),
    ),
    soundLibrary,
    /** Undefined while they are being loaded. */
    fonts: computed(() => (isListed.value ? fonts.value : undefined)),
    /** The clip's box if the template doesn't set one. */
    fittedClip: computed(() => {
      // The aspect ratio comes from the preview's frame for the template's format, so the box
      // changes along with the format.
      const { width, height } = previewFrameFor(draft.value.format)
      return defaultClipBox(draft.value.format, width / height, WIDE)
    }),
    elements: useElementEdits(draft, selection, dock),
    sounds: useSoundEdits(draft, selection, dock, soundLibrary),
    rules: useRuleEdits(draft, selection, preview),
    open,
    discard,
    patch,
    // Switching off removes the field instead of storing false.
    toggle: (part: 'captions' | 'facecam') => patch(part, { enabled: draft.value[part].enabled ? undefined : true }),
    selectCaptions() {
      selection.select({ kind: 'captions' })
      dock.value = 'captions'
    },
  })
}
/**
 * Derived from the return value, so a member added there is known to all users of this type.
 */
export type PackEditor = ReturnType<typeof usePackEditor>
