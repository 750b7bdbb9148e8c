/*
 * Describes the sample templates as data: elements with a place and a size, and triggers that show
 * them. drawingOn makes helpers for one frame size, which convert positions in units to fractions
 * of the frame, and the templates call them while the module loads. Triggers refer to elements by
 * id alone, so an id has to be spelled alike in both lists. Neighbouring elements are fitted by
 * their numbers: moving or resizing one means working out the next again.
 */
import type { PackDefinition } from './records.ts'

/** The templates that the sample players share. Positions are in units from the upper left corner. */

type Element = NonNullable<PackDefinition['elements']>[number]
/**
 * The text variant of an element, so that words can demand a valid text object.
 */
type Text = Extract<Element, { type: 'text' }>
/**
 * These looks carry neither id nor schema version. The keys of the map at the end tell them apart.
 */
type Look = Omit<PackDefinition, 'id' | 'schemaVersion'>

/**
 * Frame sizes in units. Each has to suit the format of the templates drawn with it, because the
 * same x gives another fraction in another width.
 */
const WIDE = { width: 1920, height: 1080 }
const TALL = { width: 1080, height: 1920 }
const SQUARE = { width: 1080, height: 1080 }

/**
 * "upper-left-bar" becomes "Upper left bar". Only the first letter is raised.
 */
const nameOf = (id: string) => (id.charAt(0).toUpperCase() + id.slice(1)).replaceAll('-', ' ')

/** Small functions that create elements for frames of this size. */
function drawingOn({ width, height }: { width: number; height: number }) {
  // Despite the names, the results are fractions from 0 to 1: in the wide frame, (96, 720) gives
  // 0.05 and 0.6667. Four decimals are off by at most about 0.1 units over a width of 1920.
  const at = (x: number, y: number) => ({
    anchor: 'top-left' as const,
    xPercent: Number((x / width).toFixed(4)),
    yPercent: Number((y / height).toFixed(4)),
  })
  return {
    at,
    // A rectangle from x, y, width and height. Only the position becomes a fraction, the size
    // stays in units. The defaults are there because an entry of a plain number array may be
    // missing. Fields in more are spread last, so they add to the others or replace them.
    plate: (id: string, [x, y, w, h]: readonly number[], fill: string, more: object = {}): Element => ({
      id,
      name: nameOf(id),
      type: 'square',
      ...at(x ?? 0, y ?? 0),
      sizeUnits: w ?? 1,
      heightUnits: h ?? 1,
      fill,
      ...more,
    }),
    // The place is either the result of at or an anchor with offsets of its own. Both place and
    // more are typed as plain objects, so the compiler doesn't check the names of their fields.
    words: (id: string, place: object, text: Text['text'], more: object = {}): Element => ({
      id,
      name: nameOf(id),
      type: 'text',
      ...place,
      text,
      ...more,
    }),
    // One size serves for width and height, so a badge fits a plate whose height is the same
    // number.
    badge: (id: string, place: object, sizeUnits: number, icon: string, fill: string, more: object = {}): Element => ({
      id,
      name: nameOf(id),
      type: 'icon-badge',
      ...place,
      sizeUnits,
      icon,
      fill,
      ...more,
    }),
  }
}

/**
 * One set of helpers for each frame size, shared by the templates below.
 */
const wide = drawingOn(WIDE)
const tall = drawingOn(TALL)
const square = drawingOn(SQUARE)
/**
 * Animations to pass as more or to spread into it. Elements that belong together get the same one,
 * so they move as a group. The const assertion keeps the exact words, which a plain string type
 * would lose.
 */
const rise = { enter: 'slide-up', exit: 'fade' } as const
/**
 * Enters moving right and leaves moving left, so it goes back the way it came.
 */
const fromLeft = { enter: 'slide-right', exit: 'slide-left' } as const

/**
 * The parts touch: the cup starts at 96 and is 132 wide, so the plate starts at 228, and the
 * ribbon starts at 852, where the plate ends (720 + 132). The handle hangs from the top right
 * corner, so its negative x moves it inwards. It has two triggers, one for the first three seconds
 * and one for the last four. A goal brings up the cup alone.
 */
const podium: Look = {
  name: 'Podium',
  description: 'For whoever crosses the line first. Change “Sunday cup” to your own.',
  tokens: { accent: '#FFD23F', text: '#000000', surface: '#FFFFFF' },
  elements: [
    wide.badge('cup', wide.at(96, 720), 132, 'tabler-trophy', '#FFD23F', { iconColor: '#000000', ...fromLeft }),
    wide.plate('plate', [228, 720, 610, 132], '#FFFFFF', fromLeft),
    wide.words(
      'title',
      wide.at(262, 735),
      { content: 'Match win', sizeUnits: 88, uppercase: true, color: '#000000' },
      fromLeft,
    ),
    wide.plate('ribbon', [228, 852, 300, 64], '#000000', rise),
    wide.words('race', wide.at(262, 862), { content: 'Sunday cup', sizeUnits: 38, weight: 600, perVideo: true }, rise),
    wide.words(
      'handle',
      { anchor: 'top-right', xPercent: -0.05, yPercent: 0.08 },
      { content: '@{handle}', sizeUnits: 40 },
    ),
  ],
  triggers: [
    { on: { moment: 'match_win' }, elementIds: ['cup', 'plate', 'title', 'ribbon', 'race'], durationSec: 3 },
    { on: { moment: 'goal' }, elementIds: ['cup'], durationSec: 1.5 },
    { on: { moment: 'match_point' }, elementIds: ['ribbon', 'race'], durationSec: 2 },
    { on: { fromStartSec: 0 }, elementIds: ['handle'], durationSec: 3 },
    { on: { lastSec: 4 }, elementIds: ['handle'] },
  ],
}

/**
 * Each bar is made of two plates, from 0 to 1080 and from 960 to 2040. They overlap by 120 units
 * and run past the right edge at 1920, so no gap shows. Both halves need the same animation to
 * look like one bar. The lower pair starts at 972 to end at 1080, the bottom of the frame. A
 * clutch shows the shout without bars.
 */
const ashAndBlack: Look = {
  name: 'Ash and black',
  description: 'Two bars, one shout. For bosses that took the whole evening.',
  elements: [
    wide.plate('upper-left-bar', [0, 0, 1080, 108], '#000000', { enter: 'slide-down', exit: 'slide-up' }),
    wide.plate('upper-right-bar', [960, 0, 1080, 108], '#000000', { enter: 'slide-down', exit: 'slide-up' }),
    wide.plate('lower-left-bar', [0, 972, 1080, 108], '#000000', { enter: 'slide-up', exit: 'slide-down' }),
    wide.plate('lower-right-bar', [960, 972, 1080, 108], '#000000', { enter: 'slide-up', exit: 'slide-down' }),
    wide.words(
      'shout',
      { anchor: 'bottom', yPercent: -0.13 },
      { content: '{label}', sizeUnits: 210, uppercase: true },
      { enter: 'scale', maxWidthPercent: 1 },
    ),
    wide.words(
      'attempt',
      { anchor: 'top', yPercent: 0.028 },
      { content: 'Try forty-one', sizeUnits: 42, weight: 500, uppercase: true, perVideo: true },
    ),
  ],
  triggers: [
    {
      on: { moment: 'boss' },
      elementIds: ['upper-left-bar', 'upper-right-bar', 'lower-left-bar', 'lower-right-bar', 'shout', 'attempt'],
      durationSec: 4,
    },
    { on: { moment: 'clutch' }, elementIds: ['shout'], durationSec: 2.5 },
  ],
}

/**
 * All plates and words are turned by -4 degrees. The nine sectors follow that slope: each is 56
 * units further right and 4 higher, which is about 4 degrees, and with a width of 44 leaves a gap
 * of 12. The first is at (112, 914), the last at (560, 882). Six are pink, the other three a
 * translucent white. The trigger builds the ids sector-1 to sector-9 again, so both lengths must
 * change together.
 */
const telemetry: Look = {
  name: 'Telemetry',
  description: 'A timing screen for anything with wheels.',
  tokens: { accent: '#28E0FF', text: '#000000', surface: '#FF2E93' },
  elements: [
    wide.plate('place-plate', [110, 690, 250, 190], '#28E0FF', { rotationDeg: -4, ...fromLeft }),
    wide.words(
      'place',
      wide.at(142, 692),
      { content: 'P1', sizeUnits: 170, color: '#000000' },
      { rotationDeg: -4, ...fromLeft },
    ),
    wide.plate('gap-plate', [376, 782, 250, 86], '#000000', { rotationDeg: -4, ...fromLeft }),
    wide.words(
      'gap',
      wide.at(408, 792),
      { content: '−0.412', sizeUnits: 58, perVideo: true },
      { rotationDeg: -4, ...fromLeft },
    ),
    ...Array.from({ length: 9 }, (_, index) =>
      wide.plate(
        `sector-${index + 1}`,
        [112 + index * 56, 914 - index * 4, 44, 22],
        index < 6 ? '#FF2E93' : '#FFFFFF66',
        {
          rotationDeg: -4,
          enter: 'fade',
        },
      ),
    ),
  ],
  triggers: [
    {
      on: { moment: 'match_win' },
      elementIds: [
        'place-plate',
        'place',
        'gap-plate',
        'gap',
        ...Array.from({ length: 9 }, (_, index) => `sector-${index + 1}`),
      ],
      durationSec: 3.5,
    },
    { on: { moment: 'custom', marker: 'lap' }, elementIds: ['gap-plate', 'gap'], durationSec: 2 },
    { on: { moment: 'audio_peak' }, elementIds: ['sector-1', 'sector-2', 'sector-3'], durationSec: 1 },
  ],
}

/**
 * The camera takes the upper 0.3 of the frame and the game the remaining 0.7. They meet at 576
 * units (0.3 × 1920), and the seam, 28 high from 562, lies centred on that line. When the share of
 * the camera changes, both boxes and the seam have to follow. The seam and the thought stay for
 * the whole clip, the rescue only comes with a save.
 */
const splitShift: Look = {
  name: 'Split shift',
  description: 'Face above, game below, words where they meet.',
  format: 'portrait',
  clip: { box: { xPercent: 0, yPercent: 0.3, widthPercent: 1, heightPercent: 0.7 } },
  facecam: { enabled: true, box: { xPercent: 0, yPercent: 0, widthPercent: 1, heightPercent: 0.3 } },
  captions: { enabled: true, fontFamily: 'Poppins', fontSizePx: 66, fontWeight: 700, position: 'middle' },
  elements: [
    tall.plate('seam', [0, 562, 1080, 28], '#FFB45C', { enter: 'slide-right' }),
    tall.words(
      'thought',
      { anchor: 'top', yPercent: 0.2 },
      { content: 'one more log', font: 'Poppins', sizeUnits: 128, perVideo: true },
    ),
    tall.words(
      'rescue',
      { anchor: 'bottom', yPercent: -0.16 },
      { content: '{label}', font: 'Poppins', sizeUnits: 120, uppercase: true },
      { enter: 'scale' },
    ),
  ],
  triggers: [
    { on: { wholeClip: true }, elementIds: ['seam', 'thought'] },
    { on: { moment: 'save' }, elementIds: ['rescue'], durationSec: 2.5 },
  ],
}

/**
 * The three parts join at 224 (96 + 128) and 1284 (224 + 1060), and end at 1824, which leaves 96
 * units on either side. The call is anchored at the top centre, so its x is measured from the
 * middle: its plate is centred on 1554, and (1554 - 960) / 1920 gives 0.3094. The cast to 'ace'
 * only satisfies the type. The four moments keep their own names, but the compiler won't notice a
 * misspelt one. Sounds are triggered through elementIds too, here the hit for an ace.
 */
const casterDesk: Look = {
  name: 'Caster desk',
  description: 'A lower third that counts along. Made for five people on one voice channel.',
  tokens: { accent: '#F0A23A', text: '#FFFFFF', surface: '#000000E6' },
  captions: { enabled: true, fontFamily: 'Inter', fontSizePx: 44, fontWeight: 600, position: 'top' },
  elements: [
    wide.badge('sight', wide.at(96, 820), 128, 'tabler-crosshair', '#F0A23A', { iconColor: '#000000', ...fromLeft }),
    wide.plate('desk', [224, 820, 1060, 128], '#000000E6', fromLeft),
    wide.words(
      'player',
      wide.at(264, 852),
      { content: '{handle}', font: 'Inter', sizeUnits: 56, weight: 600 },
      fromLeft,
    ),
    wide.plate('call-plate', [1284, 820, 540, 128], '#FFFFFF', { enter: 'slide-left' }),
    wide.words(
      'call',
      { anchor: 'top', xPercent: 0.3094, yPercent: 0.7815 },
      { content: '{label}', font: 'Inter', sizeUnits: 64, uppercase: true, color: '#000000' },
      { enter: 'slide-left' },
    ),
  ],
  sounds: [{ id: 'hit', name: 'Hit', sound: { kestovaSound: 'deep-hit' }, volume: 0.7 }],
  triggers: ['ace', 'clutch', 'multikill', 'round_win'].map((moment) => ({
    on: { moment: moment as 'ace' },
    elementIds: ['sight', 'desk', 'player', 'call-plate', 'call', ...(moment === 'ace' ? ['hit'] : [])],
    durationSec: 3,
  })),
}

/**
 * The words start 48 units right of the tape's corner and 14 below it, and share its turn of -3
 * degrees and its animation, so they stay on it. Tape and ink reuses these elements, so a change
 * here shows there as well.
 */
const travelLog: Look = {
  name: 'Travel log',
  description: 'A strip of tape for the places you will want to find again.',
  elements: [
    wide.plate('tape', [110, 96, 620, 150], '#F6EEDA', { rotationDeg: -3, ...fromLeft }),
    wide.words(
      'found',
      wide.at(158, 110),
      { content: 'Found it.', sizeUnits: 112, color: '#20304A', perVideo: true },
      { rotationDeg: -3, ...fromLeft },
    ),
  ],
  triggers: [
    { on: { moment: 'custom' }, elementIds: ['tape', 'found'], durationSec: 3 },
    { on: { moment: 'extraction' }, elementIds: ['tape', 'found'], durationSec: 3 },
  ],
}

/**
 * Starts with the elements of Travel log, so new ids must differ from "tape" and "found". The
 * second strip begins at 262, 16 units below the first (96 + 150), and is turned the other way.
 * Its first trigger wants the marker "bell", while Travel log reacts to any custom moment. An
 * extraction shows the second strip alone. The compass is round because its corner radius, 60, is
 * half its size.
 */
const tapeAndInk: Look = {
  name: 'Tape and ink',
  description: 'Travel log with a second strip for the date.',
  elements: [
    ...(travelLog.elements ?? []),
    wide.plate('second-tape', [180, 262, 470, 78], '#C8414B', { rotationDeg: 1, ...fromLeft }),
    wide.words(
      'date',
      wide.at(214, 274),
      { content: 'Day 12, low tide', sizeUnits: 46, weight: 600, perVideo: true },
      { rotationDeg: 1, ...fromLeft },
    ),
    wide.badge(
      'compass',
      { anchor: 'bottom-right', xPercent: -0.05, yPercent: -0.08 },
      120,
      'tabler-compass',
      '#F6EEDA',
      {
        iconColor: '#20304A',
        cornerRadiusUnits: 60,
        enter: 'scale',
      },
    ),
  ],
  triggers: [
    {
      on: { moment: 'custom', marker: 'bell' },
      elementIds: ['tape', 'found', 'second-tape', 'date'],
      durationSec: 3.5,
    },
    { on: { moment: 'extraction' }, elementIds: ['second-tape', 'date'], durationSec: 3 },
    { on: { wholeClip: true }, elementIds: ['compass'] },
  ],
}

/**
 * The coins start at 760, 900 and 1040. With a width of 120 the last ends at 1160, which leaves
 * 760 units on both sides, so the row is centred. Another number of coins needs another start, and
 * its ids in the trigger, where they are written out. Counting starts at 0 for the position and at
 * 1 for the id.
 */
const insertCoin: Look = {
  name: 'Insert coin',
  description: 'Counts your streak the way machines in smoky rooms did.',
  elements: [
    wide.words(
      'times',
      { anchor: 'bottom', yPercent: -0.24 },
      { content: 'Combo', font: 'Montserrat', sizeUnits: 96, uppercase: true, color: '#D7DD2C' },
      rise,
    ),
    wide.words(
      'count',
      { anchor: 'bottom', yPercent: -0.04 },
      { content: '×{count}', font: 'Montserrat', sizeUnits: 230, color: '#D7DD2C' },
      { enter: 'scale' },
    ),
    ...[0, 1, 2].map((coin) =>
      wide.badge(`coin-${coin + 1}`, wide.at(760 + coin * 140, 560), 120, 'tabler-coin', '#D7DD2C', {
        iconColor: '#14160A',
        cornerRadiusUnits: 60,
        enter: 'slide-down',
      }),
    ),
  ],
  triggers: [
    { on: { moment: 'multikill' }, elementIds: ['times', 'count', 'coin-1', 'coin-2', 'coin-3'], durationSec: 2.5 },
  ],
}

/**
 * The bubble leaves 60 units on either side (60 + 960 = 1020 of 1080). The quote may take 0.82 of
 * the width, about 886 units, and so stays inside it. It starts at about 747, 27 below the top of
 * the bubble. Both rise together.
 */
const campfireTalk: Look = {
  name: 'Campfire talk',
  description: 'What somebody said, in a bubble, while everything burns.',
  format: 'square',
  elements: [
    square.plate('bubble', [60, 720, 960, 270], '#FFB45C', { cornerRadiusUnits: 56, ...rise }),
    square.words(
      'quote',
      { anchor: 'top', yPercent: 0.692 },
      { content: 'who let the fire go out', font: 'Poppins', sizeUnits: 92, color: '#2A1608', perVideo: true },
      { maxWidthPercent: 0.82, ...rise },
    ),
  ],
  triggers: [{ on: { wholeClip: true }, elementIds: ['bubble', 'quote'] }],
}

/**
 * The marks start at 1718, 1756 and 1794 and end at 1820, close to the right edge of the word at
 * 1824 (1920 less 5 percent). The word hangs from the right, so this edge holds for labels of
 * different lengths.
 */
const quietMarks: Look = {
  name: 'Three quiet marks',
  description: 'Says it once, in the corner, and leaves.',
  elements: [
    wide.words(
      'word',
      { anchor: 'top-right', xPercent: -0.05, yPercent: 0.07 },
      { content: '{label}', sizeUnits: 120 },
      { enter: 'fade' },
    ),
    ...[0, 1, 2].map((mark) =>
      wide.plate(`mark-${mark + 1}`, [1718 + mark * 38, 226, 26, 26], '#FF4B4B', { enter: 'scale' }),
    ),
  ],
  triggers: [
    { on: { moment: 'multikill' }, elementIds: ['word', 'mark-1', 'mark-2', 'mark-3'], durationSec: 2 },
    { on: { moment: 'ace' }, elementIds: ['word', 'mark-1', 'mark-2', 'mark-3'], durationSec: 2 },
  ],
}

/**
 * Written out in full, because the helpers make no circles and no icons with text. Places are
 * given by anchor and fraction, so no frame size is needed: negative values move inwards from the
 * right or bottom edge. The place appears after one second and stays for four, the moon and the
 * night for the whole clip.
 */
const nightWatch: Look = {
  name: 'Nachtwache',
  description: 'Counts the nights. Cold hands not included.',
  format: 'tall',
  elements: [
    {
      id: 'moon',
      name: 'Moon',
      type: 'circle',
      anchor: 'top-right',
      xPercent: -0.08,
      yPercent: 0.07,
      sizeUnits: 190,
      fill: '#E8F1FF',
      enter: 'slide-up',
    },
    {
      id: 'night',
      name: 'Night',
      type: 'text',
      anchor: 'bottom-left',
      xPercent: 0.08,
      yPercent: -0.13,
      text: { content: 'Night 212', font: 'Montserrat', sizeUnits: 150, perVideo: true },
    },
    {
      id: 'place',
      name: 'Place',
      type: 'icon-text',
      anchor: 'bottom-left',
      xPercent: 0.08,
      yPercent: -0.07,
      icon: 'tabler-snowflake',
      iconColor: '#9CC8FF',
      text: { content: '{game}', font: 'Montserrat', sizeUnits: 56, weight: 500 },
    },
  ],
  triggers: [
    { on: { wholeClip: true }, elementIds: ['moon', 'night'] },
    { on: { fromStartSec: 1 }, elementIds: ['place'], durationSec: 4 },
  ],
}

/**
 * The victory badge is written out because no helper makes an icon with text on a badge. Its
 * corner radius, 75, is half its size of 150, which gives it round ends. It serves two triggers,
 * and the label fills in the text for each. The sign stays for the whole clip.
 */
const mountainPass: Look = {
  name: '峠 Touge',
  description: 'Wet roads for phones: the whole picture, and room for words above and below.',
  format: 'portrait-fit',
  elements: [
    tall.words('sign', { anchor: 'top', yPercent: 0.12 }, { content: '峠', sizeUnits: 300 }, { enter: 'slide-down' }),
    {
      id: 'victory',
      name: 'Victory',
      type: 'icon-badge-text',
      anchor: 'bottom',
      yPercent: -0.17,
      sizeUnits: 150,
      cornerRadiusUnits: 75,
      fill: '#E60033',
      icon: 'tabler-steering-wheel',
      text: { content: '{label}', font: 'Poppins', sizeUnits: 72, uppercase: true },
      enter: 'slide-up',
    },
  ],
  triggers: [
    { on: { wholeClip: true }, elementIds: ['sign'] },
    { on: { moment: 'match_win' }, elementIds: ['victory'], durationSec: 3 },
    { on: { moment: 'audio_peak' }, elementIds: ['victory'], durationSec: 1.5 },
  ],
}

/**
 * The keys are the names by which other code finds a template, and some differ from the constants,
 * as with "three-quiet-marks" and quietMarks. Using satisfies checks every entry against Look and
 * still keeps the exact keys in the type, which an annotation as Record would widen to string.
 */
export const looks = {
  podium,
  'ash-and-black': ashAndBlack,
  telemetry,
  'split-shift': splitShift,
  'caster-desk': casterDesk,
  'travel-log': travelLog,
  'tape-and-ink': tapeAndInk,
  'insert-coin': insertCoin,
  'campfire-talk': campfireTalk,
  'three-quiet-marks': quietMarks,
  nachtwache: nightWatch,
  touge: mountainPass,
} satisfies Record<string, Look>
