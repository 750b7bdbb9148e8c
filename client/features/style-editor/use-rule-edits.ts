/*
 * Changes the draft pack in place: its trigger rules and the stretches in `facecam.shows`, both
 * addressed by their position in the list. The methods read `draft.value` on each call, so they
 * work on whatever pack the ref holds by then. Where an entry is read before it is changed, a
 * position without one does nothing.
 */
import type { Ref } from 'vue'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { addMomentRule, sweepWholeClipTrigger, toggleTriggerMember } from './document/pack-edits.ts'
import { retimeTrigger, type TimingKind } from './document/rule-edits.ts'
import { addCameraStretch, changeTimed } from './document/timed-edits.ts'
import type { RuleChange } from './rules/rule-spans.ts'
import type { SamplePreview } from './preview/use-sample-preview.ts'
import type { Selection } from './use-selection.ts'

/** Changes to the rules of a template, and to the times at which it shows the camera. */
export function useRuleEdits(draft: Ref<StylePack>, selection: Selection, preview: SamplePreview) {
  return {
    /** Adds a rule for the selected element or sound, otherwise for the first one. */
    add() {
      const { elements, sounds } = draft.value
      const id = selection.elementId ?? selection.soundId ?? elements[0]?.id ?? sounds[0]?.id
      if (id !== undefined) addMomentRule(draft.value, id)
    },
    // Later rules move down by one, so positions taken before this call no longer fit.
    remove: (position: number) => draft.value.triggers.splice(position, 1),
    retime(position: number, kind: TimingKind) {
      const rule = draft.value.triggers[position]
      if (!rule) return
      // The new rule has to be in the list first, because the sweep gets only the draft and a
      // position.
      draft.value.triggers[position] = retimeTrigger(rule, kind)
      sweepWholeClipTrigger(draft.value, position)
    },
    change(position: number, changes: readonly RuleChange[]) {
      const rule = draft.value.triggers[position]
      if (rule) changeTimed(rule, changes)
    },
    toggleMember: (position: number, id: string) => toggleTriggerMember(draft.value, position, id),

    changeStretch(position: number, changes: readonly RuleChange[]) {
      const stretch = draft.value.facecam.shows?.[position]
      if (stretch) changeTimed(stretch, changes)
    },
    addStretch: (atSec: number) => addCameraStretch(draft.value.facecam, atSec, preview.durationSec),
    removeStretch: (position: number) => draft.value.facecam.shows?.splice(position, 1),
    // Removes the list itself instead of emptying it, which is why the other methods read `shows`
    // with `?.`.
    showWholeClip() {
      delete draft.value.facecam.shows
    },
  }
}
