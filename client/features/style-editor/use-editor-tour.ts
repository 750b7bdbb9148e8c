/*
 * Builds the steps of the editor's tour once the template is ready, if the tour hasn't been seen
 * yet. The steps are undefined while no tour is shown, and finishing it sets them back to that.
 */
import { whenever } from '@vueuse/core'
import { shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { markTourSeen, shouldShowTour, type TourStep } from '../../widgets/tour/tour-seen.ts'
import type { PackEditor } from './use-pack-editor.ts'

const SEEN_KEY = 'kestova.stylePackEditor.tourSeen'

/** Shows a tour when the player first opens the editor. */
export function useEditorTour(editor: PackEditor) {
  const { t } = useI18n()
  const steps = shallowRef<readonly TourStep[]>()

  // The key is a prefix for two texts: "look" leads to "lookTitle" and "lookBody".
  function step(target: string, key: string, more: Partial<TourStep> = {}): TourStep {
    const text = (part: string) => t(`pages.captures.stylePacks.editor.tour.${key}${part}`)
    return { target, title: text('Title'), body: text('Body'), ...more }
  }

  // Both dock steps point to the same target, so each opens its own tab on entry. The timeline is
  // skipped without rules.
  const stepsOf = (hasRules: boolean) => [
    step('elements', 'elements'),
    step('sounds', 'sounds', { fallback: 'elements' }),
    step('canvas', 'canvas'),
    step('properties', 'look'),
    ...(hasRules ? [step('dock', 'timeline', { enter: () => (editor.dock = 'timeline') })] : []),
    step('dock', 'rules', { enter: () => (editor.dock = 'rules') }),
    step('save', 'save'),
  ]

  // Also fires if the template is ready already, and only once, so loading another one doesn't
  // start the tour again.
  whenever(
    () => editor.document.status === 'ready',
    () => {
      if (shouldShowTour(SEEN_KEY)) steps.value = stepsOf(editor.document.draft.triggers.length > 0)
    },
    { immediate: true, once: true },
  )

  function finish() {
    markTourSeen(SEEN_KEY)
    steps.value = undefined
  }
  return { steps, finish }
}
