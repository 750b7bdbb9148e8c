import type { LibraryClip, ScreenshotRecord, VodSummary } from '../../../shared/records/library.ts'
import { renderedSuffixOf } from '../../../shared/rendered-names.ts'
import { clipDisplayTitle } from './names.ts'

/** One entry of the library: a clip, or a screenshot. */
export type LibraryItem = LibraryClip | ScreenshotRecord

export const OWN_SOURCE = 'kestova'

export const isClip = (item: LibraryItem): item is LibraryClip => item.kind === 'clip'
/** A whole stream recording. */
export const isVod = (item: LibraryItem): item is LibraryClip & { vod: VodSummary } =>
  isClip(item) && item.vod !== undefined
export const isVodLike = (item: LibraryItem) => isClip(item) && (item.vod !== undefined || item.vodCut === true)
/** Recorded by Kestova, so its file may be edited in place. */
export const isOwnCapture = (item: LibraryItem): item is LibraryClip => isClip(item) && item.sourceId === OWN_SOURCE

export const fileNameOf = (path: string) => path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
export const isOwnRender = (item: LibraryItem) =>
  isOwnCapture(item) && renderedSuffixOf(fileNameOf(item.filePath)) !== undefined

/** The title that the player gave, or nothing. */
export const itemTitle = (item: LibraryItem) => clipDisplayTitle(item.title)
/** ISO time by which an entry stands in the library. */
export const itemDate = (item: LibraryItem) => (isClip(item) && item.renderedAt) || item.capturedAt
