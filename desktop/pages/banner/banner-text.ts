/*
 * Turns the query of the banner's address into the texts, keys and flags to show. The mode picks
 * the banner; modes that invite a capture also list its keys through captureKeys, and the default
 * one adds padText for the controller.
 */
import { texts } from '../texts.ts'

/** A key or controller button, and its action. */
export interface ShownKey {
  name: string
  does: string
}

export interface BannerText {
  title: string
  detail?: string
  keys?: ShownKey[]
  /** Something has failed. */
  isBad?: true
  /** Something was saved, which plays a sound. */
  isSaved?: true
}

const { banner } = texts
const actions = [
  ['hotkey', banner.clip],
  ['snip', banner.snip],
  ['quickSnip', banner.quickSnip],
] as const

function captureKeys(query: URLSearchParams): ShownKey[] {
  return actions.flatMap(([parameter, does]) => {
    // The key wins; the controller button stands in when the key is missing or empty.
    const name = query.get(parameter) || query.get(`${parameter}Pad`)
    return name ? [{ name, does }] : []
  })
}

/** The controller's buttons, for actions whose keys are shown already. */
function padText(query: URLSearchParams): string {
  const pads = actions.flatMap(([parameter, does]) => {
    const pad = query.get(`${parameter}Pad`)
    // A button without a key is left out, because captureKeys shows it already. With hotkey=F9 and
    // hotkeyPad=LB, F9 is listed as the key and LB goes into this text.
    return pad && query.get(parameter) ? [`${does}: ${pad}`] : []
  })
  return pads.join(' · ')
}

/** The banner's texts, made from the query in its address. */
export function bannerText(query: URLSearchParams): BannerText {
  const reason = query.get('reason') ?? ''
  switch (query.get('mode')) {
    case 'clip-taken':
      return { title: banner.clipSaved, detail: banner.toLibrary, isSaved: true }
    case 'clip-error':
      return { title: banner.clipFailed, detail: banner.seeNotice, isBad: true }
    case 'auto-clip':
      // A given reason replaces the general title.
      return { title: reason || banner.autoClip, detail: banner.autoClipDetail, isSaved: true }
    case 'auto-clip-off':
      return { title: banner.practice, detail: banner.practiceDetail, keys: captureKeys(query) }
    case 'snip-taken':
      return { title: banner.snipSaved, detail: banner.toLibrary, isSaved: true }
    case 'snip-error':
      return { title: banner.snipFailed, detail: banner.seeNotice, isBad: true }
    case 'capture-locked':
      return {
        title: banner.paused,
        detail: reason === 'update' ? banner.pausedUpdate : banner.pausedOffline,
        isBad: true,
      }
    default:
      // An unknown or missing mode ends here too.
      return { title: banner.ready, keys: captureKeys(query), detail: padText(query) }
  }
}
