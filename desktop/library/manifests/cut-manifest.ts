import { textOf, type TimedWord, timeCueWords } from '../../../shared/captions/timed-words.ts'
import { defined, patched } from '../../../shared/defined.ts'
import type { CaptionWord, ClipManifest, FacecamTrack, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import { isTooShort } from '../../media/captions/caption-cues.ts'

/** Of a word that reaches less far into a cut, nothing can be heard. */
const HEARD_SEC = 0.005

/** Moves cues into a cut that begins at `startSec` and lasts `length`; what lies outside is dropped. */
const cutCues = <Cue extends CaptionWord>(cues: readonly Cue[], startSec: number, length: number): Cue[] =>
  cues
    .map((cue) => ({ ...cue, startSec: cue.startSec - startSec, endSec: cue.endSec - startSec }))
    .filter((cue) => cue.endSec > 0 && cue.startSec < length)
    .map((cue) => ({ ...cue, startSec: Math.max(0, cue.startSec), endSec: Math.min(length, cue.endSec) }))

/** The words of a caption that are heard before, in and after a stretch. */
function partWords(caption: ManifestCaption, startSec: number, endSec: number) {
  const words = timeCueWords(caption)
  const from = caption.startSec < startSec ? startSec + HEARD_SEC : -Infinity
  const until = caption.endSec > endSec ? endSec - HEARD_SEC : Infinity
  const isHeard = (word: TimedWord) => word.endSec > from && word.startSec < until
  const [first, last] = [words.findIndex(isHeard), words.findLastIndex(isHeard)]
  return { before: words.slice(0, first), heard: words.slice(first, last + 1), after: words.slice(last + 1) }
}

/** With the times of words that the player wrote, the next cut finds the same ones. */
const withOnly = (caption: ManifestCaption, words: readonly TimedWord[]): ManifestCaption => ({
  ...caption,
  text: textOf(words),
  words: words.map(({ separator: _, ...word }) => word),
})

/** A caption with only those of its words that are heard in a stretch; nothing if there are none. */
function heardWithin(caption: ManifestCaption, startSec: number, endSec: number): ManifestCaption[] {
  if (!caption.words || (caption.startSec >= startSec && caption.endSec <= endSec)) return [caption]
  const { heard } = partWords(caption, startSec, endSec)
  return heard.length > 0 ? [withOnly(caption, heard)] : []
}

/** Moves captions, with their words, into a cut; what is not heard there is dropped, and what would only flicker. */
export function cutCaptions(captions: readonly ManifestCaption[], startSec: number, length: number): ManifestCaption[] {
  const heard = captions.flatMap((caption) => heardWithin(caption, startSec, startSec + length))
  return heard.flatMap(({ words = [], ...caption }) => {
    const kept = cutCues(words, startSec, length)
    return cutCues([caption], startSec, length)
      .filter((cut) => !isTooShort(cut))
      .map((cut) => (kept.length > 0 ? { ...cut, words: kept } : cut))
  })
}

/** What a cut doesn't show of a caption: all of it, or the words that are heard before and after. */
export function hiddenByCut(caption: ManifestCaption, startSec: number, length: number): ManifestCaption[] {
  if (cutCaptions([caption], startSec, length).length === 0) return [caption]
  if (!caption.words) return []
  const { before, after } = partWords(caption, startSec, startSec + length)
  const parts = [
    { ...withOnly(caption, before), endSec: before.at(-1)?.endSec ?? caption.startSec },
    { ...withOnly(caption, after), startSec: after[0]?.startSec ?? caption.endSec },
  ]
  return parts.filter((part) => !isTooShort(part))
}

/** Moves markers or moments into a cut that begins at `startSec` and lasts `length`; what lies outside is dropped. */
export const cutMarkers = <Marker extends { atSec: number }>(
  markers: readonly Marker[],
  startSec: number,
  length: number,
): Marker[] =>
  markers
    .map((marker) => ({ ...marker, atSec: marker.atSec - startSec }))
    .filter(({ atSec }) => atSec >= 0 && atSec <= length)

export function cutFacecam({ inSec = 0, offsetSec, ...track }: FacecamTrack, startSec: number): FacecamTrack {
  const late = startSec - offsetSec
  const nextIn = inSec + Math.max(0, late)
  return defined({ ...track, offsetSec: Math.max(0, -late), inSec: nextIn > 0 ? nextIn : undefined })
}

/** The manifest with its camera's recording in another place; without it when that has none. */
export function withCameraTrack(manifest: ClipManifest, place: (file: string) => string | undefined): ClipManifest {
  const { facecam } = manifest.tracks
  const file = facecam && place(facecam.file)
  if (file === facecam?.file) return manifest
  return {
    ...manifest,
    tracks: patched(manifest.tracks, { facecam: facecam && file ? { ...facecam, file } : undefined }),
  }
}

/** The manifest of the stretch from `startSec` to `endSec` of its clip. */
export function sliceManifest(manifest: ClipManifest, startSec: number, endSec: number): ClipManifest {
  const length = Math.max(0, endSec - startSec)
  const { facecam } = manifest.tracks
  return {
    ...manifest,
    capture: { ...manifest.capture, durationSec: length },
    tracks: { ...manifest.tracks, ...(facecam && { facecam: cutFacecam(facecam, startSec) }) },
    moments: cutMarkers(manifest.moments, startSec, length),
    captions: cutCaptions(manifest.captions, startSec, length),
  }
}
