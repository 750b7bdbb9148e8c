/*
 * Mounts a caption in a real browser, because the test compares measured positions. The text is
 * one word of 40 wide letters without a place to break, in a box 0.3 of the picture wide, so it
 * can only fit if its font shrinks.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import '../../../style.css'
import { resolveCaptionStyle } from '../../../../shared/captions/resolved-style.ts'
import { testI18n } from '../../../test/i18n.ts'
import StageCaption from './StageCaption.vue'

test.each(['left', 'center', 'right'] as const)(
  'a word too wide for its caption, aligned %s, gets smaller',
  (align) => {
    const caption = mount(StageCaption, {
      props: {
        cue: { startSec: 0, endSec: 2, text: 'W'.repeat(40) },
        captionStyle: resolveCaptionStyle({ align, boxWidthPercent: 0.3 }),
        atSec: 0,
        pictureHeight: 360,
        aspect: 16 / 9,
        picture: null,
        safe: { left: 0, top: 0, width: 1, height: 1 },
        editable: false,
      },
      global: { plugins: [testI18n()] },
      attachTo: document.body,
    })
    const box = caption.element.getBoundingClientRect()
    const word = caption.get('p span').element.getBoundingClientRect()
    expect(word.left).toBeGreaterThanOrEqual(box.left)
    expect(word.right).toBeLessThanOrEqual(box.right)
    // Shrinking must stop near the box's width; a tiny word would also pass the two checks above.
    expect(word.width).toBeGreaterThan(0.9 * box.width)
    caption.unmount()
  },
)
