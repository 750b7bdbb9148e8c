import { chooseCamera, chooseMicrophone, needsLabels } from '../media-devices.ts'
import { event, local, request } from './define.ts'

/** The bridges of the host's own small pages. One-way messages answer nothing. */

export const cmpAPI = {
  accept: request<() => void>('cmp:first-layer-accept'),
  manage: request<() => void>('cmp:first-layer-manage'),
  vendors: request<() => void>('cmp:first-layer-vendors'),
}

export const facecamAPI = {
  /** A finished piece of the camera's recording. */
  segment: request<(startedAtEpochMs: number, durationMs: number, data: Uint8Array) => void>(
    'facecam:segment',
    'startedAtEpochMs',
    'durationMs',
    'data',
  ),
  failed: request<(reason: string, detail?: string) => void>('facecam:failed', 'reason', 'detail'),
  onFlush: event('facecam:flush'),
  ready: request<(label: string, requested: string, microphone: string) => void>(
    'facecam:ready',
    'label',
    'requested',
    'microphone',
  ),
  chooseCamera: local(chooseCamera),
  needsLabels: local(needsLabels),
  chooseMicrophone: local(chooseMicrophone),
}

/** A picture that the player has just taken. */
export interface SnipCapture {
  pngBase64: string
  width: number
  height: number
  /** Somebody is signed in. */
  canPost: boolean
  /** The sound of a saved screenshot is to be heard. */
  chime: boolean
}

export const overlayAPI = {
  onCapture: event<SnipCapture>('overlay:capture'),
  post: request<
    (caption?: string, pngBase64?: string, title?: string) => { ok: boolean; status: number; message?: string }
  >('overlay:post', 'caption', 'pngBase64', 'title'),
  save: request<(pngBase64?: string, title?: string) => { ok: boolean; message?: string }>(
    'overlay:save',
    'pngBase64',
    'title',
  ),
  cancel: request<() => void>('overlay:cancel'),
}

export const wakeWordAPI = {
  /** 16-bit signed samples. */
  audio: request<(samples: Uint8Array) => void>('wake-word:audio'),
  failed: request<(reason: string, detail?: string) => void>('wake-word:failed', 'reason', 'detail'),
  ready: request<(label: string) => void>('wake-word:ready', 'label'),
  chooseMicrophone: local(chooseMicrophone),
}
