/*
 * Chooses the steps of a tour from the editor and what the user can do there, and offers them as
 * translated texts with targets. A watcher starts the tour once an editor is ready, and `finish`
 * marks it as seen and takes the steps away.
 */
import { shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { markTourSeen, shouldShowTour, type TourStep } from '../../widgets/tour/tour-seen.ts'
import type { Abilities } from './abilities.ts'

/** What the tour explains: trimming a clip, or cutting a stream recording. */
type Editor = 'clip' | 'stream'
const SEEN_KEYS = { clip: 'kestova.preview.tourSeen', stream: 'kestova.preview.vodTourSeen' }
/**
 * Only the target is renamed: `vodCuts` points at `lb-cuts`, while its texts are still looked up
 * as `vodCuts`.
 */
const TARGETS: Readonly<Record<string, string>> = { vodMoments: 'moments', vodCuts: 'cuts' }

function stepsOf(editor: Editor, can: Abilities): string[] {
  const { captions, style, post, download, saveToCloud, removeFromCloud, cutStream } = can
  if (editor === 'stream') return ['vodMoments', ...(cutStream ? ['vodCuts'] : [])]
  return [
    ...(captions || style ? ['edit'] : []),
    'bottom',
    ...(post || download || saveToCloud || removeFromCloud ? ['side'] : []),
    'trim',
  ]
}

/** Shows a tour of each editor when it is first opened. Leaves out steps whose element doesn't exist. */
export function useEditorTour(readyEditor: () => Editor | undefined, can: () => Abilities) {
  const { t } = useI18n()
  const steps = shallowRef<readonly TourStep[]>()
  // Remembers whose tour is open, because `readyEditor` may have changed by the time it is
  // finished.
  let shown: Editor | undefined

  function start(editor: Editor) {
    shown = editor
    steps.value = stepsOf(editor, can()).map((name) => ({
      target: `lb-${TARGETS[name] ?? name}`,
      title: t(`pages.captures.lightbox.tour.${name}Title`),
      body: t(`pages.captures.lightbox.tour.${name}Body`),
    }))
  }

  watch(
    readyEditor,
    (editor) => {
      // An open tour is not replaced. `steps` isn't watched, so finishing one doesn't start
      // another until `readyEditor` changes.
      if (editor && !steps.value && shouldShowTour(SEEN_KEYS[editor])) start(editor)
    },
    { immediate: true },
  )

  function finish() {
    if (shown) markTourSeen(SEEN_KEYS[shown])
    steps.value = undefined
  }

  return { steps, finish }
}
