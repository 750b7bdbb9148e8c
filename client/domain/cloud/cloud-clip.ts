/*
 * Reads the facts of a cloud clip, decides from them what may be done with it, and reshapes it
 * into a library record. Where the service's own fields say nothing, the clip's JSON manifest
 * fills in; `parseManifest` and the small value filters make damaged or mistyped content count as
 * unknown. Nothing is kept between calls, so each helper that needs the manifest parses it anew.
 */
import { defined, patched } from '../../../shared/defined.ts'
import type { LibraryClip, ScreenshotRecord } from '../../../shared/records/library.ts'
import { renderedSuffixOf } from '../../../shared/rendered-names.ts'
import type { CloudClip } from '../../../shared/service/clips.ts'
import { OWN_SOURCE, type LibraryItem } from '../captures/items.ts'

export type { CloudClip } from '../../../shared/service/clips.ts'

export type CloudClipTab = 'renders' | 'screenshots' | 'clips'

const CLOUD_SOURCE = 'cloud'
const CLOUD_SOURCE_NAME = 'Kestova cloud'

/**
 * Every value is `unknown` because it comes out of parsed JSON, so readers must check its type
 * first.
 */
interface Manifest {
  game?: { name?: unknown }
  capture?: { capturedAt?: unknown; durationSec?: unknown }
  tracks?: { micStreamIndex?: unknown; micMixGain?: unknown; facecam?: unknown; voiceInMix?: unknown }
  facecamBurnedIn?: unknown
  captions?: unknown
  clipBasename?: unknown
}

function parseManifest(text: string | undefined): Manifest {
  try {
    // `Object` turns a parsed null into an empty object and wraps a bare number or text, so
    // reading a property of the result can't throw.
    return Object(JSON.parse(text ?? '{}')) as Manifest
  } catch {
    return {}
  }
}

/**
 * Blank text becomes undefined, which lets callers fall back with `??`.
 */
const textOf = (value: unknown) => (typeof value === 'string' && value.trim() ? value.trim() : undefined)
const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)
/**
 * A length of zero or less counts as unknown, so `cloudClipDuration` goes on to the manifest when
 * the service says 0.
 */
const lengthOf = (value: unknown) => ((numberOf(value) ?? 0) > 0 ? numberOf(value) : undefined)

export const cloudClipGameName = ({ gameName, manifest }: CloudClip): string | null =>
  textOf(gameName) ?? textOf(parseManifest(manifest).game?.name) ?? null

/** All that a post shows of a clip. What else is known of it would soon fill the page's store. */
export const withoutManifest = (clip: CloudClip): CloudClip =>
  patched(clip, { gameName: cloudClipGameName(clip) ?? undefined, manifest: undefined })

/** What the desktop noted when it recorded the clip; `firstParty` tells that it did. */
export function cloudClipCaptureFacts({ manifest }: Pick<CloudClip, 'manifest'>) {
  const { capture } = parseManifest(manifest)
  // Any `capture` object counts as the desktop's record, even one without a usable date or length.
  // Null needs its own test because its `typeof` is 'object' too.
  if (typeof capture !== 'object' || capture === null) return { firstParty: false }
  const { capturedAt, durationSec } = capture
  return defined({ capturedAt: textOf(capturedAt), durationSec: lengthOf(durationSec), firstParty: true })
}

/** What the clip's tracks allow, named as in the library. */
export function cloudClipTrackFacts({ manifest }: Pick<CloudClip, 'manifest'>) {
  const { tracks, captions, facecamBurnedIn } = parseManifest(manifest)
  // A facecam that is burned into the picture no longer counts as a track of its own.
  const hasFacecam = typeof tracks?.facecam === 'object' && tracks.facecam !== null && facecamBurnedIn !== true
  // False is turned into undefined, so that `defined` leaves the key out. An empty caption list
  // still gives a count of 0.
  return defined({
    hasIsolatedMic: typeof tracks?.micStreamIndex === 'number' || undefined,
    micMixGain: numberOf(tracks?.micMixGain),
    hasFacecam: hasFacecam || undefined,
    vodCut: tracks?.voiceInMix === true || undefined,
    captionCount: Array.isArray(captions) ? captions.length : undefined,
  })
}

export const cloudClipDuration = (clip: CloudClip): number | undefined =>
  lengthOf(clip.durationSec) ?? cloudClipCaptureFacts(clip).durationSec

const isReceived = ({ origin }: CloudClip) => origin === 'SHARE_CONNECT'

export const sharedReceivedAt = (clip: CloudClip): string | null => (isReceived(clip) ? clip.createdAt : null)

/** A received clip is as old as its arrival; any other as its recording. */
export const cloudClipDate = (clip: CloudClip): string =>
  sharedReceivedAt(clip) ?? clip.capturedAt ?? cloudClipCaptureFacts(clip).capturedAt ?? clip.createdAt

/**
 * The comparison belongs to the right side of `??` only. A `render` of true or false from the
 * service decides at once, and the file name in the manifest is looked at only when it is missing.
 */
export const isRenderedCloudClip = ({ render, manifest }: CloudClip): boolean =>
  render ?? renderedSuffixOf(textOf(parseManifest(manifest).clipBasename) ?? '') !== undefined

const isImage = ({ mediaKind }: CloudClip) => mediaKind === 'IMAGE'

/**
 * Renders are tested first, so a rendered image would stand among the renders and not the
 * screenshots.
 */
export function cloudClipKindTab(clip: CloudClip): CloudClipTab {
  if (isRenderedCloudClip(clip)) return 'renders'
  return isImage(clip) ? 'screenshots' : 'clips'
}

/** Neither sent by a friend nor cut by the service from a stream. */
export const isOwnLibraryOrigin = ({ origin }: CloudClip) => origin !== 'SHARE_CONNECT' && origin !== 'STREAM_VOD'

export const canShareCloudClip = (clip: CloudClip) =>
  isOwnLibraryOrigin(clip) && clip.safetyStatus !== 'PENDING' && clip.safetyStatus !== 'FLAGGED'

/**
 * Beyond what sharing asks for, the clip must be ready, not an image, and not yet in a post.
 */
export const canPostCloudClip = (clip: CloudClip) =>
  canShareCloudClip(clip) && !clip.postId && clip.status === 'READY' && !isImage(clip)

/** Whether it may come back to a PC, to be edited there. */
export const canPullCloudClip = (clip: CloudClip) =>
  isOwnLibraryOrigin(clip) && clip.status === 'READY' && !isImage(clip) && clip.safetyStatus !== 'PENDING'

/**
 * `vodCut` is read from the converted item, which already took it from the manifest, so the JSON
 * isn't parsed again.
 */
export const isVodLikeCloudClip = (clip: CloudClip, item: LibraryItem) =>
  clip.origin === 'STREAM_VOD' || (item.kind === 'clip' && item.vodCut === true)

/** Clips from friends, and copies of them. */
export function sharedCloudClipIds(clips: readonly CloudClip[]): Set<string> {
  // `flatMap` with an empty array drops received clips that have no hash, so that they can't match
  // others without one.
  const hashes = new Set(clips.filter(isReceived).flatMap(({ contentHash }) => contentHash ?? []))
  const isShared = (clip: CloudClip) => isReceived(clip) || hashes.has(clip.contentHash ?? '')
  return new Set(clips.filter(isShared).map(({ cloudClipId }) => cloudClipId))
}

/**
 * There is no local file, so `filePath` stays empty and `mediaUrl` leads to the service. A capture
 * record in the manifest gives the clip `OWN_SOURCE`, the value that `isOwnCapture` tests for.
 */
export function cloudClipToLibraryClip(clip: CloudClip, sourceName = CLOUD_SOURCE_NAME): LibraryClip {
  return defined({
    id: clip.cloudClipId,
    kind: 'clip' as const,
    filePath: '',
    mediaUrl: clip.clipUrl,
    thumbnailUrl: clip.posterUrl || undefined,
    durationSec: cloudClipDuration(clip),
    game: cloudClipGameName(clip) ?? '',
    ugc: clip.ugc && { ...clip.ugc, platform: 'ROBLOX' as const },
    title: clip.title ?? '',
    capturedAt: cloudClipDate(clip),
    fileSize: clip.sizeBytes,
    sourceId: cloudClipCaptureFacts(clip).firstParty ? OWN_SOURCE : CLOUD_SOURCE,
    sourceName,
    muted: false,
    cloudClipId: clip.cloudClipId,
    ...cloudClipTrackFacts(clip),
  })
}

/**
 * Width and height are fixed at 0 and not measured, so nothing should be laid out by them.
 */
const cloudClipToScreenshot = (clip: CloudClip): ScreenshotRecord =>
  defined({
    id: clip.cloudClipId,
    kind: 'snip' as const,
    filePath: '',
    mediaUrl: clip.clipUrl,
    game: cloudClipGameName(clip) ?? '',
    title: clip.title || undefined,
    capturedAt: cloudClipDate(clip),
    width: 0,
    height: 0,
    fileSize: clip.sizeBytes,
    cloudClipId: clip.cloudClipId,
  })

/**
 * `sourceName` reaches only clips; left out, it falls back to the default name there.
 */
export const cloudItemToLibraryItem = (clip: CloudClip, sourceName?: string): LibraryItem =>
  isImage(clip) ? cloudClipToScreenshot(clip) : cloudClipToLibraryClip(clip, sourceName)
