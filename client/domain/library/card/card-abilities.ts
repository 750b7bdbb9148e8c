import { getBridge } from '../../../core/build.ts'
import { isClip, isOwnCapture, isVod, type LibraryItem } from '../../captures/items.ts'
import type { CloudEntry } from './cloud-entry.ts'

/** What a card asks of its page; each is an event of that name with the item. */
export interface CardEvents {
  open: [item: LibraryItem]
  upload: [item: LibraryItem]
  'save-to-cloud': [item: LibraryItem]
  'remove-from-cloud': [item: LibraryItem]
  download: [item: LibraryItem]
  'make-copy': [item: LibraryItem]
  share: [item: LibraryItem]
  delete: [item: LibraryItem]
  remove: [item: LibraryItem]
  rename: [item: LibraryItem]
  captions: [item: LibraryItem]
  'burn-facecam': [item: LibraryItem]
  style: [item: LibraryItem]
  mute: [item: LibraryItem]
  'mic-volume': [item: LibraryItem]
  'toggle-pin': [item: LibraryItem]
  report: [item: LibraryItem]
}
export type CardAction = keyof CardEvents

export interface CardFacts {
  item: LibraryItem
  cloudClipId?: string | undefined
  libraryEntry?: CloudEntry | undefined
  /** It lies in the cloud alone, and its file can be fetched for an edit. */
  pullable?: boolean
}

/** The actions that make sense for an item where it is. */
export function abilitiesOf({ item, cloudClipId, libraryEntry, pullable = false }: CardFacts): ReadonlySet<CardAction> {
  const { media, overlays } = getBridge() ?? {}
  const clip = isClip(item)
  const vod = isVod(item)
  const own = isOwnCapture(item)
  const hasFile = item.filePath !== ''
  const inCloud = Boolean(cloudClipId)
  const editable = hasFile || pullable
  const shareable = !vod && libraryEntry?.shareable !== false
  const canSave = hasFile && (clip ? !vod : Boolean(media?.uploadScreenshotToCloud))
  const canCaption = clip && !vod && editable && (own || Boolean(media?.adoptClipForCaptions))

  const rules: Record<CardAction, boolean> = {
    open: true,
    upload: !vod && (hasFile || libraryEntry?.postable === true),
    rename: editable,
    download: clip && inCloud && !hasFile && Boolean(media?.downloadCloudClips),
    'save-to-cloud': canSave && !inCloud,
    'remove-from-cloud': inCloud,
    share: (canSave || inCloud) && shareable,
    captions: canCaption,
    style: canCaption && Boolean(overlays?.planStylePack),
    'burn-facecam': own && editable && item.hasFacecam === true,
    mute: clip && editable,
    'mic-volume': own && editable && item.hasIsolatedMic === true && Boolean(media?.setClipMicGain),
    'make-copy': own && hasFile && !shareable && !vod && Boolean(media?.copyReceivedClip),
    report: libraryEntry?.reportable === true,
    'toggle-pin': libraryEntry !== undefined,
    // Another program's file is never deleted, only no longer listed.
    remove: hasFile && clip && !own,
    delete: hasFile && (!clip || own),
  }
  return new Set((Object.keys(rules) as CardAction[]).filter((action) => rules[action]))
}
