/*
 * Checks how a wanted camera or microphone is matched against a device list, and when labels must
 * be fetched first.
 */
import { expect, test } from 'vitest'
import { chooseCamera, chooseMicrophone, needsLabels } from './media-devices.ts'

/**
 * "Ghost" has an empty id, so it must never be chosen, even when label and id both match it.
 */
const devices = [
  { deviceId: '', label: 'Ghost' },
  { deviceId: 'a', label: 'Desk camera' },
  { deviceId: 'b', label: 'Headset (USB Audio)' },
]
const unnamed = [{ deviceId: 'a', label: '' }]

// The answers are computed while the table is built, so a throw there stops the whole file, not
// one row.
test.each([
  ['a label wins over an id', chooseCamera(devices, { label: 'Desk camera', deviceId: 'b' }), 'a'],
  ['an unknown label falls back to the id', chooseCamera(devices, { label: 'Gone', deviceId: 'b' }), 'b'],
  ['nothing fits', chooseCamera(devices, { label: 'Ghost', deviceId: '' }), undefined],
  ['no wish, no labels needed', needsLabels(unnamed, ''), false],
  ['labels are missing', needsLabels(unnamed, 'Desk camera'), true],
  ['labels are there', needsLabels(devices, 'Desk camera'), false],
  ['a longer name holds the wanted one', chooseMicrophone(devices, 'Headset'), 'b'],
  ['the wanted name holds a shorter one', chooseMicrophone(devices, 'Default - Headset (USB Audio)'), 'b'],
  ['no microphone wanted', chooseMicrophone(devices, ''), undefined],
])('%s', (_, answer, expected) => expect(answer).toBe(expected))
