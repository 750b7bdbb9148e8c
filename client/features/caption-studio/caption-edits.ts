import type { CaptionsEdit, CaptionsView } from '../../../shared/bridge/captions.ts'
import type { ElectronApi } from '../../../shared/bridge/index.ts'
import type { CaptionStyle } from '../../../shared/captions/caption-style.ts'
import { CAPTION_FRAME_HEIGHT, captionBoxPadding } from '../../../shared/captions/caption-effects.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { Span } from '../editor/index.ts'
import { changedStyle, cuesOf, restingPhase, type ClipState } from './clip-state.ts'
import { freeSlot } from './cues/free-slot.ts'
import { inTurn } from './cues/in-turn.ts'
import { reflowCues, textMeasurer } from './cues/reflow-cues.ts'
import { changedCue, findCue, recogniseCues } from './cues/same-cue.ts'
import { fitCaptionBox, type Area } from './safe-area.ts'

interface CaptionEditsOptions {
  bridge: ElectronApi['captions'] | undefined
  /** The clip that is open. An edit always applies to the clip that was open when it was made. */
  shown: () => ClipState
  isLocked: () => boolean
}

function select(clip: ClipState, wanted: ManifestCaption | undefined) {
  const cue = findCue(cuesOf(clip), wanted)
  clip.selectedIndex = cue && cuesOf(clip).indexOf(cue)
}

/** Takes over the stored captions, and keeps the selected one selected even if its position has changed. */
export function adoptCaptions(clip: ClipState, captions: CaptionsView, sent: readonly ManifestCaption[]) {
  recogniseCues(sent, captions.cues)
  const selected = cuesOf(clip)[clip.selectedIndex ?? -1]
  clip.captions = captions
  select(clip, selected)
}

async function store(
  clip: ClipState,
  what: 'edit' | 'style change',
  cues: readonly ManifestCaption[],
  answer: Promise<CaptionsEdit> | undefined,
): Promise<boolean> {
  try {
    const result = await answer
    if (result?.ok) adoptCaptions(clip, result.captions, cues)
    clip.failure = result?.ok ? undefined : (result?.reason ?? 'unsaved')
  } catch (error) {
    console.warn(`[captions] the ${what} never reached main`, error)
    clip.failure = 'unsaved'
  }
  return clip.failure === undefined
}

/**
 * All changes of captions. Each is stored at once, and made from the result of the one before, so that none is lost.
 * All return whether the change was stored.
 */
export function createCaptionEdits({ bridge, shown, isLocked }: CaptionEditsOptions) {
  function edit(work: (clip: ClipState) => Promise<boolean> | boolean): Promise<boolean> {
    const clip = shown()
    if (!bridge || !clip.captions || isLocked()) return Promise.resolve(false)
    return inTurn(clip.clipId, () => work(clip))
  }

  async function storeCues(clip: ClipState, cues: readonly ManifestCaption[]): Promise<boolean> {
    const isStored = await store(clip, 'edit', cues, bridge?.updateCaptions({ clipId: clip.clipId, cues }))
    if (isStored && clip.phase !== 'transcribing') clip.phase = restingPhase(clip)
    return isStored
  }

  function storeStyle(clip: ClipState, changes: CaptionStyle): Promise<boolean> {
    const style = changedStyle(clip.captions?.style ?? {}, changes)
    return store(clip, 'style change', cuesOf(clip), bridge?.updateStyle({ clipId: clip.clipId, style }))
  }

  /** Replaces one caption. It is found again even if the list has changed since. */
  function replaceCue(index: number, replace: (cue: ManifestCaption) => readonly ManifestCaption[]): Promise<boolean> {
    const wanted = cuesOf(shown())[index]
    return edit((clip) => {
      const cue = findCue(cuesOf(clip), wanted)
      return (
        cue !== undefined &&
        storeCues(
          clip,
          cuesOf(clip).flatMap((each) => (each === cue ? replace(cue) : [each])),
        )
      )
    })
  }

  /** Adds an empty caption in the next free time. */
  const addCue = (atSec: number) =>
    edit(async (clip) => {
      const slot = freeSlot(cuesOf(clip), atSec, clip.captions?.durationSec ?? 0)
      if (!slot) {
        clip.failure = 'no-room'
        return false
      }
      const cue = { ...slot, text: '' }
      const isStored = await storeCues(clip, [...cuesOf(clip), cue])
      if (isStored) select(clip, cue)
      return isStored
    })

  return {
    addCue,
    startManually: (atSec = 0) => addCue(atSec),
    updateCueText(index: number, text: string): Promise<boolean> {
      const cue = cuesOf(shown())[index]
      if (!cue || cue.text === text) return Promise.resolve(true)
      return replaceCue(index, (current) => [changedCue(current, { text })])
    },
    retimeCue: (index: number, { startSec, endSec }: Span) =>
      replaceCue(index, (cue) => [changedCue(cue, { startSec, endSec })]),
    deleteCue: (index: number) => replaceCue(index, () => []),
    clearCues: () => edit((clip) => storeCues(clip, [])),

    async updateStyle(changes: CaptionStyle): Promise<boolean> {
      const clip = shown()
      clip.styleChanges = [...clip.styleChanges, changes]
      const isStored = await edit(() => storeStyle(clip, changes))
      clip.styleChanges = clip.styleChanges.filter((each) => each !== changes)
      return isStored
    },

    /**
     * Moves the captions into an area of the picture, and splits those that get too long. `aspect` is the picture's
     * width divided by its height.
     */
    fitToSafeArea: (area: Area, aspect: number, measurerFor = textMeasurer) =>
      edit(async (clip) => {
        const style = clip.captions?.resolvedStyle
        if (!style) return false
        const box = fitCaptionBox(style, area)
        const fitted = { ...style, ...box }
        const isPlaced =
          box.boxWidthPercent === style.boxWidthPercent &&
          box.offsetXPercent === style.offsetXPercent &&
          box.offsetYPercent === style.offsetYPercent
        if (!isPlaced && !(await storeStyle(clip, box))) return false
        if (clip.phase !== 'applied') return true
        const boxWidth = fitted.boxWidthPercent * CAPTION_FRAME_HEIGHT * aspect
        const textWidth = boxWidth - 2 * captionBoxPadding(fitted).horizontal
        const cues = reflowCues(cuesOf(clip), textWidth, measurerFor(fitted))
        return cues === cuesOf(clip) || storeCues(clip, cues)
      }),
  }
}
