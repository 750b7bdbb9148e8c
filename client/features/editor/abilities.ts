/*
 * Decides which actions the viewer offers for an item. The inputs are first reduced to a few
 * facts, such as whether it is our own, has a file here or is in the cloud, and each action then
 * combines these with what the bridge can do and which events the page handles. Nothing is stored,
 * so the result has to be worked out again when an input changes.
 */
import { getBridge } from '../../core/build.ts'
import { isClip, isOwnCapture, isVod } from '../../domain/captures/items.ts'
import type { LightboxEvents, LightboxProps } from './lightbox.ts'

export type Hears = (event: keyof LightboxEvents) => boolean
export type Abilities = ReturnType<typeof abilitiesOf>

type Facts = Pick<
  LightboxProps,
  'item' | 'pullable' | 'cloudTrimmable' | 'cloudClipId' | 'libraryEntry' | 'ensureCloud'
>

/**
 * What can be done with an item. This depends on its kind and place, on this machine, and on the events that the page
 * handles. Other actions aren't shown.
 */
export function abilitiesOf(facts: Facts, hears: Hears) {
  const { item, pullable, cloudTrimmable, cloudClipId, libraryEntry, ensureCloud } = facts
  // The bridge or single functions of it can be missing, so an action that needs one tests for it
  // and is otherwise not offered.
  const bridge = getBridge()
  const media = bridge?.media
  const clip = isClip(item)
  const recording = isVod(item)
  const plainClip = clip && !recording
  const own = isOwnCapture(item)
  const local = item.filePath !== ''
  // A clip that the page can download first counts as having a file, so it can be renamed or
  // trimmed. Actions that need the file right now, such as reveal and delete, test `local`
  // instead.
  const hasFile = local || pullable === true
  const inCloud = Boolean(cloudClipId)
  // Only an explicit false forbids sharing. An item without a library entry counts as shareable.
  const shareable = libraryEntry?.shareable !== false
  // A clip of another program can only be changed as a copy, so the bridge must be able to adopt
  // it.
  const canCopy = clip && hasFile && (own || Boolean(media?.adoptClipForCaptions))
  // A stream recording fails both halves, as it is a clip but not a plain one, and so can't be
  // saved to the cloud. Screenshots need a bridge that can upload them.
  const canSave = local && (plainClip || (!clip && Boolean(media?.uploadScreenshotToCloud)))
  const canSetGame = clip ? own && !recording && Boolean(media?.setClipGame) : Boolean(media?.setScreenshotGame)

  // For other clips, the page has to make our own file first.
  const canStoreMarkers = (own && local) || hears(local ? 'mark-copy' : 'mark-pulled')

  // Some entries exclude each other. A local clip gets `delete` if it is our own and `remove` if
  // not, while a local screenshot always counts for `delete`. `share` takes an item that is
  // already in the cloud, or one that can be saved there when the page provides `ensureCloud`.
  // `makeCopy` is for own local items whose library entry forbids sharing.
  return {
    trim: plainClip && (hasFile || cloudTrimmable === true) && hears('trim'),
    /** Trimming makes a new clip, and the item stays unchanged. */
    trimsCopy: clip && !pullable && (!own || cloudTrimmable === true),
    mark: plainClip && canCopy && Boolean(media?.setUserMarkers) && canStoreMarkers,
    captions: plainClip && canCopy && hears('captions'),
    style: plainClip && canCopy && Boolean(bridge?.overlays?.planStylePack) && hears('style'),
    mute: plainClip && hasFile && hears('mute'),
    micVolume: own && hasFile && item.hasIsolatedMic === true && Boolean(media?.setClipMicGain) && hears('mic-volume'),
    camera: cameraAction(),
    revert: clip && item.hasOriginal === true && hears('revert'),

    cutStream: recording && hasFile && hears('make-clip'),
    saveSections: recording && hasFile && hears('save-sections'),
    joinSections: recording && Boolean(media?.trimClipSections),
    styleSections: recording && hasFile && Boolean(bridge?.overlays?.applyStylePack) && hears('style-sections'),
    markCamera: recording && hasFile && Boolean(bridge?.vod?.setFacecam),
    findSocial: recording && hears('find-social'),

    rename: hasFile && hears('rename'),
    setGame: local && canSetGame && hears('set-game'),
    pin: libraryEntry !== undefined && hears('toggle-pin'),
    post: !recording && (local || libraryEntry?.postable === true) && hears('upload'),
    share: !recording && shareable && (inCloud || (canSave && ensureCloud !== undefined)) && hears('shared'),
    saveToCloud: canSave && !inCloud && hears('save-to-cloud'),
    removeFromCloud: inCloud && hears('remove-from-cloud'),
    download: clip && inCloud && !local && Boolean(media?.downloadCloudClips) && hears('download'),
    makeCopy: own && local && !shareable && Boolean(media?.copyReceivedClip) && hears('make-copy'),
    handoff: clip && local && Boolean(bridge?.export?.handoff) && hears('export-handoff'),
    /** Exports each moment of a recording as a clip for a video editor. */
    exportClips: recording && local && Boolean(bridge?.export?.clips) && hears('export-clips'),
    exportSession: plainClip && local && Boolean(bridge?.export) && hears('export-session'),
    report: libraryEntry?.reportable === true && hears('report'),
    reveal: local && hears('reveal'),
    /** Another program's file is never deleted, only removed from the list. */
    remove: clip && local && !own && hears('remove'),
    delete: local && (own || !clip) && hears('delete'),
  }

  // Answers which way the camera button works, or undefined for no button. Removing is tested
  // first, so a clip that already contains the camera picture offers that where the bridge can do
  // it.
  function cameraAction(): 'add' | 'remove' | undefined {
    if (!isOwnCapture(item) || !hasFile || !hears('toggle-camera')) return undefined
    if (item.facecamInClip && media?.removeClipCamera) return 'remove'
    return item.hasFacecam && bridge?.facecam?.burn ? 'add' : undefined
  }
}
