import { useIntervalFn } from '@vueuse/core'
import {
  computed,
  onScopeDispose,
  reactive,
  shallowReactive,
  shallowRef,
  toValue,
  watch,
  type MaybeRefOrGetter,
} from 'vue'
import type { CaptionBurn, CaptionBurnProblem, TranscriptionProgress } from '../../../shared/bridge/captions.ts'
import type { ElectronApi } from '../../../shared/bridge/index.ts'
import { resolveCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { clamp } from '../../../shared/clamp.ts'
import { getBridge } from '../../core/build.ts'
import { adoptCaptions, createCaptionEdits } from './caption-edits.ts'
import { cuesOf, newClipState, restingPhase, styleOf, type ClipState, type StudioFailure } from './clip-state.ts'
import { inTurn } from './cues/in-turn.ts'

const POLL_MS = 1000

/** The part of the progress bar that each step of a transcription fills. */
const PROGRESS: Record<TranscriptionProgress['phase'], readonly [from: number, to: number]> = {
  preparing: [0, 0.05],
  'downloading-model': [0.05, 0.35],
  'extracting-audio': [0.35, 0.4],
  transcribing: [0.4, 1],
  done: [1, 1],
}

/**
 * Clips into which captions are being drawn, or for which that has failed. This continues after the page was closed.
 */
const burns = shallowReactive(new Map<string, 'running' | CaptionBurnProblem>())
const isBurning = (clipId: string) => burns.get(clipId) === 'running'

async function follow(clipId: string, burn: Promise<CaptionBurn | null>): Promise<CaptionBurn> {
  burns.set(clipId, 'running')
  const answer = (await burn.catch(() => null)) ?? ({ ok: false, reason: 'render-failed' } as const)
  if (answer.ok) burns.delete(clipId)
  else burns.set(clipId, answer.reason)
  return answer
}

interface StudioOptions {
  captions?: ElectronApi['captions'] | undefined
  /** Nothing can be changed, because the clip's file is being trimmed. */
  isLocked?: () => boolean
}

export type CaptionStudio = ReturnType<typeof useCaptionStudio>

function fail(clip: ClipState, reason: StudioFailure) {
  clip.failure = reason
  clip.phase = 'failed'
}

/** The captions of a clip as the host has stored them, and everything that can be done with them. */
export function useCaptionStudio(
  clipId: MaybeRefOrGetter<string>,
  { captions: bridge = getBridge()?.captions, isLocked = () => false }: StudioOptions = {},
) {
  const shown = shallowRef(newClipState(toValue(clipId)))
  const editsStored = () => inTurn(shown.value.clipId, () => {})

  async function refresh(clip: ClipState) {
    if (!bridge) return
    const [captions, status] = await inTurn(clip.clipId, () =>
      Promise.all([bridge.getCaptions(clip.clipId), bridge.getStatus(clip.clipId)]),
    )
    if (captions) adoptCaptions(clip, captions, cuesOf(clip))
    else clip.captions = undefined
    clip.status = status
    if (!captions) clip.phase = 'unavailable'
    else clip.phase = status.transcribing ? 'transcribing' : restingPhase(clip)
  }

  async function load() {
    const clip = newClipState(toValue(clipId))
    shown.value = clip
    try {
      await bridge?.prepareCaptions(clip.clipId)
    } catch (error) {
      console.warn('[captions] could not prepare the clip for captioning', error)
    }
    await refresh(clip).catch(() => {})
    if (clip.phase === 'loading') clip.phase = 'unavailable'
  }
  watch(() => toValue(clipId), load, { immediate: true })

  // A transcription that was started elsewhere, for example after the capture, doesn't report to this page. So its
  // state is checked regularly.
  useIntervalFn(async () => {
    const clip = shown.value
    const isWatched = () => clip.phase === 'transcribing' && !clip.isAwaited
    if (!isWatched()) return
    const status = await bridge?.getStatus(clip.clipId).catch(() => undefined)
    if (status?.transcribing === false && isWatched()) await refresh(clip).catch(() => {})
  }, POLL_MS)

  const stopListening = bridge?.onTranscribeProgress(({ clipBasename, phase, fraction = 0 }) => {
    if (clipBasename !== shown.value.captions?.clipBasename) return
    const [from, to] = PROGRESS[phase]
    shown.value.progress = from + (to - from) * clamp(fraction)
  })
  onScopeDispose(() => stopListening?.())

  async function transcribe(clip: ClipState, captions: ElectronApi['captions']) {
    await editsStored() // the host accepts no edits while it runs
    if (clip.status?.enabled === false) await captions.setEnabled(true)
    const answer = await captions.transcribe({ clipId: clip.clipId, audio: clip.audio })
    if (!answer.ok && answer.reason === 'cancelled') clip.phase = 'cancelled'
    else if (!answer.ok) fail(clip, answer.reason)
    else {
      await refresh(clip)
      if (clip.phase === 'ready') clip.phase = 'no-speech'
    }
  }

  /** Transcribes the clip. Captions written by the player are kept. */
  async function generate(audio = shown.value.audio) {
    const clip = shown.value
    clip.audio = audio
    if (!bridge || clip.phase === 'transcribing' || isLocked()) return
    clip.phase = 'transcribing'
    clip.progress = 0
    clip.failure = clip.selectedIndex = undefined
    clip.isAwaited = true
    await transcribe(clip, bridge).catch(() => fail(clip, 'transcribe-failed'))
    clip.isAwaited = false
  }

  /** Draws the captions into the picture, of a copy or of the clip itself. */
  async function burn(replace = false): Promise<CaptionBurn | undefined> {
    const { clipId: id } = shown.value
    if (!bridge || isBurning(id) || isLocked()) return undefined
    return follow(
      id,
      editsStored().then(() => bridge.burn({ clipId: id, replace })),
    )
  }

  /** Waits for a drawing that was started before this page was loaded. */
  async function findBurn(): Promise<CaptionBurn | undefined> {
    const { clipId: id, status } = shown.value
    return bridge && status?.burning && !isBurning(id) ? follow(id, bridge.awaitBurn(id)) : undefined
  }

  const style = computed(() => styleOf(shown.value))

  return reactive({
    phase: computed(() => shown.value.phase),
    captions: computed(() => shown.value.captions),
    cues: computed(() => cuesOf(shown.value)),
    style,
    resolvedStyle: computed(() => resolveCaptionStyle(style.value)),
    status: computed(() => shown.value.status),
    progress: computed(() => shown.value.progress),
    failure: computed(() => shown.value.failure),
    selectedIndex: computed(() => shown.value.selectedIndex),
    burning: computed(() => isBurning(shown.value.clipId)),
    burnProblem: computed(() => {
      const state = burns.get(shown.value.clipId)
      return state === 'running' ? undefined : state
    }),
    locked: computed(isLocked),
    canEdit: computed(() => shown.value.phase === 'applied' && !isLocked()),
    load,
    /** Loads the captions again, for example after the clip was trimmed. */
    refresh: () => refresh(shown.value).catch(() => {}),
    generate,
    cancel: () => bridge?.cancelTranscribe(shown.value.clipId).catch(() => false),
    /** Restores the captions as they were before a transcription that was cancelled or has failed. */
    undoCancel() {
      const clip = shown.value
      if (clip.phase !== 'cancelled' && clip.phase !== 'failed') return
      clip.phase = restingPhase(clip)
      clip.failure = undefined
    },
    selectCue(index: number | undefined) {
      shown.value.selectedIndex = index
    },
    burn,
    findBurn,
    /** Wait for this before anything else reads or changes the clip. */
    editsStored,
    ...createCaptionEdits({ bridge, shown: () => shown.value, isLocked }),
  })
}
