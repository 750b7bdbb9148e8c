/*
 * Checks how resolved caption styles become positions and CSS. The inputs are the shared presets,
 * so changing a preset can change the numbers expected here.
 */
import { expect, test } from 'vitest'
import { captionPresets } from '../../../shared/captions/resolved-style.ts'
import {
  captionBoxWidthAt,
  captionOffsetsAt,
  captionPlacement,
  captionTextShadow,
  captionTextStyle,
  hexToRgba,
} from './caption-preview.ts'

const usual = captionPresets['bold-pop']

test('a caption hangs where its style says, and is dragged no further than half a frame', () => {
  expect(captionPlacement(usual)).toEqual({ leftPercent: 50, topPercent: 90, translate: 'translate(-50%, -100%)' })
  // The box hangs at 0.5 and 0.9 of the frame. Across, 0.9 - 0.5 gives 0.4; down, 0.2 - 0.9 gives
  // -0.7, which is held at -0.5.
  expect(captionOffsetsAt(usual, { x: 0.9, y: 0.2 })).toEqual({ offsetXPercent: 0.4, offsetYPercent: -0.5 })
  // A centred box grows to both sides, so the reach of 0.2 counts twice.
  expect(captionBoxWidthAt(usual, 0.7)).toBe(0.4)
  // Aligned left, the box starts at 0.1 and only its right edge moves: 0.6 - 0.1 is 0.5.
  expect(captionBoxWidthAt({ ...usual, align: 'left' }, 0.6)).toBe(0.5)
})

test('sizes follow the height of the picture', () => {
  expect(captionTextStyle(captionPresets.boxed, 540)).toMatchObject({
    fontSize: '24px',
    padding: '2px 4px',
    background: 'rgba(0, 0, 0, 0.62)',
  })
  expect(captionTextShadow(captionPresets.minimal, 0.5)).toBe('1px 1px 0 #000000')
  expect(captionTextShadow({ ...usual, look: [] }, 1)).toBeUndefined()
})

test('what is no color is white', () => {
  // "teal" is not six hex digits, so it falls back to white, and the opacity of 2 is held at 1.
  expect([hexToRgba('2CDDB9', 0.5), hexToRgba('teal', 2)]).toEqual([
    'rgba(44, 221, 185, 0.5)',
    'rgba(255, 255, 255, 1)',
  ])
})
