import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { WidgetKey } from '../../../domain/profiles/widgets.ts'
import { InvalidDraft, type ProfileDraft } from './profile-draft.ts'

export const EDITOR_TABS = ['content', 'links', 'design', 'layout'] as const
export type EditorTab = (typeof EDITOR_TABS)[number]

/** A draft that the editor's Save button saves with all others. */
export interface EditorSection extends Pick<ProfileDraft, 'changeCount' | 'save' | 'discard'> {
  readonly key: string
}

/** The state of the profile editor, and the drafts that are saved and discarded together. */
export const useProfileEditorStore = defineStore('profile-editor', () => {
  const tab = ref<EditorTab>('content')
  /** The layout tab opens the settings of this box as soon as it can, and then clears this. */
  const focusSection = ref<WidgetKey>()
  /** The link that is being edited. The profile highlights it. */
  const editingLinkId = ref<string>()
  /** The box whose settings are open. The profile highlights it. */
  const openBox = ref<WidgetKey>()
  const saveState = ref<'idle' | 'saving' | 'failed'>('idle')
  const sections = shallowRef<readonly EditorSection[]>([])
  const unsavedCount = computed(() => sections.value.reduce((sum, section) => sum + section.changeCount(), 0))
  let lastSave = Promise.resolve()

  /** Saves one section after the other. A section that fails keeps its changes, and the others are still saved. */
  async function saveAll() {
    saveState.value = 'saving'
    let hasFailed = false
    const invalid: { readonly tab: string; readonly box: WidgetKey | undefined }[] = []
    for (const section of sections.value) {
      // Another player may have signed in meanwhile, whose drafts must not be saved here.
      if (!sections.value.includes(section) || section.changeCount() === 0) continue
      await section.save().catch((error: unknown) => {
        hasFailed = true
        if (error instanceof InvalidDraft) invalid.push({ tab: error.box ? 'layout' : section.key, box: error.box })
      })
    }
    const isWrong = (each: EditorTab) => invalid.some((place) => place.tab === each)
    if (!isWrong(tab.value)) tab.value = EDITOR_TABS.find(isWrong) ?? tab.value
    if (tab.value === 'layout') focusSection.value = invalid.find(({ box }) => box)?.box
    // After a lost answer, everything may be stored all the same. So it only counts as failed if there are unsaved
    // changes.
    saveState.value = hasFailed && unsavedCount.value > 0 ? 'failed' : 'idle'
  }

  return {
    tab,
    focusSection,
    editingLinkId,
    openBox,
    saveState,
    unsavedCount,
    /** Replaces a section with the same key. Returns a function that removes the section. */
    register(section: EditorSection) {
      sections.value = [...sections.value.filter(({ key }) => key !== section.key), section]
      return () => {
        sections.value = sections.value.filter((each) => each !== section)
      }
    },
    /** Never rejects. `saveState` has the result. */
    save() {
      if (saveState.value !== 'saving') lastSave = saveAll()
      return lastSave
    },
    /** Resolves when the current save has ended. */
    settled: () => lastSave,
    discard() {
      for (const section of sections.value) section.discard()
      saveState.value = 'idle'
    },
    reset() {
      tab.value = 'content'
      focusSection.value = undefined
      openBox.value = undefined
      saveState.value = 'idle'
    },
  }
})
