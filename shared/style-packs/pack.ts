/*
 * Describes a style template as zod schemas, derives the TypeScript types from them and refuses
 * values that break a rule. `validateStylePack` is the way in: `packFields` checks the single
 * fields and fills in defaults, then `stylePackSchema` adds the rules that span fields, such as
 * ids that must exist. Each broken rule becomes an issue with a path, and all issues leave
 * together in one `StylePackError`. The schemas are constants built while the module loads, so
 * each must stand below those it is made of.
 */
import { z } from 'zod'
import { captionStyleFields } from '../captions/caption-style.ts'
import { type MomentCategory, momentKinds } from '../moments.ts'
import { STYLE_PACK_ICON_PATHS } from './icons.js'

/** The record of a template: how to dress a clip of any length. Sizes in units count on a frame 1080 units high. */

export const STYLE_PACK_SCHEMA_VERSION = 2
/** Stands for a template that has not been saved yet. */
export const NEW_PACK_ID = 'new'
export const MAX_PACK_SOUNDS = 16
export const ELEMENT_NAME_MAX = 48
export const TEXT_CONTENT_MAX = 200
export const TEXT_SIZE_MAX = 400
export const SOUND_VOLUME_MAX = 2
export const MARKER_MAX_LENGTH = 24
export const MOMENT_HOLD_MAX_SEC = 30
export const CLIP_BOX_MIN_SIZE = 0.1
export const CLIP_BOX_MAX_SIZE = 3

const ID_MAX = 64
const UNITS_MAX = 1080
const SECONDS_MAX = 7200
/** Shares that were added up may miss the edge by a rounding error. */
const EDGE_SLACK = 1e-9

export const PACK_FORMATS = ['source', 'landscape', 'portrait', 'portrait-fit', 'square', 'tall'] as const
export const PACK_FONT_NAMES = ['Uncut Sans', 'Inter', 'Poppins', 'Montserrat', 'Roboto'] as const
export const FONT_WEIGHTS = [400, 500, 600, 700] as const
/**
 * Adding a name here also widens the keys of `TokenValues`, but the new token stays empty, and so
 * drops its whole text, until `textTokenValues` gives it a value.
 */
export const TEXT_TOKENS = ['label', 'count', 'handle', 'game', 'ugc'] as const
export const ELEMENT_ANIMATIONS = [
  'none',
  'fade',
  'scale',
  'slide-up',
  'slide-down',
  'slide-left',
  'slide-right',
] as const
export const ANCHORS = [
  'top-left',
  'top',
  'top-right',
  'left',
  'center',
  'right',
  'bottom-left',
  'bottom',
  'bottom-right',
] as const

export type PackFormat = (typeof PACK_FORMATS)[number]
export type FontWeight = (typeof FONT_WEIGHTS)[number]
export type TextToken = (typeof TEXT_TOKENS)[number]
export type ElementAnimation = (typeof ELEMENT_ANIMATIONS)[number]
export type Anchor = (typeof ANCHORS)[number]

const flag = z.boolean()
/**
 * Both ends are allowed, while `upTo` below leaves out zero: use that for sizes and durations that
 * cannot be nothing.
 */
const within = (least: number, most: number) => z.number().min(least).max(most)
const upTo = (most: number) => z.number().positive().max(most)
/**
 * Trims before it measures, so a text of spaces only is refused as empty, and the trimmed text is
 * what is kept.
 */
const line = (most: number) => z.string().trim().min(1).max(most)
/**
 * Hyphens may only stand between letters or digits: "big-win-2" passes, "-win" and "big--win" do
 * not.
 */
const kebab = (message: string) =>
  z
    .string()
    .max(ID_MAX, message)
    .regex(/^[a-z0-9]+(-[a-z0-9]+)*$/, message)
const uuid = (message: string) =>
  z.string().regex(/^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/, message)

const id = kebab('expected a lower-case kebab-case id')
export const assetIdSchema = uuid('expected a style asset uuid')
const color = z.string().regex(/^#([0-9a-f]{6}|[0-9a-f]{8})$/i, 'expected #RRGGBB or #RRGGBBAA')
const opaqueColor = z.string().regex(/^#[0-9a-f]{6}$/i, 'expected #RRGGBB')

/**
 * `prefault` feeds the empty record through the schema, so a template without tokens still gets
 * all three colors; `default` would hand out `{}` as it is. Only a missing value is replaced, so
 * null is refused.
 */
export const tokensSchema = z
  .strictObject({
    accent: color.default('#8B5CF6'),
    text: color.default('#FFFFFF'),
    surface: color.default('#0B0B14E0'),
  })
  .prefault({})

/**
 * A template may not name a preset, and its font family is any string of 1 to 64 characters in
 * place of the rule in the shared caption fields.
 */
const looks = z
  .strictObject(captionStyleFields)
  .omit({ preset: true, fontFamily: true })
  .extend({ fontFamily: z.string().min(1).max(64) })
export const captionsSchema = z
  .strictObject({
    ...(Object.fromEntries(Object.entries(looks.shape).map(([key, field]) => [key, field.exactOptional()])) as {
      /**
       * `Object.fromEntries` forgets which key has which schema; this type gives that back. Every
       * look may be left out, but an explicit undefined is refused.
       */
      [Key in keyof typeof looks.shape]: z.ZodExactOptional<(typeof looks.shape)[Key]>
    }),
    /** The clip's speech is written down and drawn into it. */
    enabled: flag.exactOptional(),
    keepUncaptioned: flag.exactOptional(),
    micOnly: flag.exactOptional(),
    layer: z.enum(['top', 'under-camera']).exactOptional(),
  })
  .prefault({})

/**
 * Each record is strict and has a single key, so a condition with two of them, such as `firstSec`
 * and `lastSec`, matches none. A start may be 0 but a length may not, and `fromStartPct` stays
 * below 1, where nothing of the clip would be left.
 */
const clockConditions = [
  z.strictObject({ firstSec: upTo(SECONDS_MAX) }),
  z.strictObject({ fromStartSec: within(0, SECONDS_MAX) }),
  z.strictObject({ lastSec: upTo(SECONDS_MAX) }),
  z.strictObject({ fromStartPct: z.number().min(0).lt(1) }),
  z.strictObject({ lastPct: upTo(1) }),
  z.strictObject({ wholeClip: z.literal(true) }),
] as const
const momentCondition = z.strictObject({
  moment: z.enum(Object.keys(momentKinds) as [MomentCategory, ...MomentCategory[]]),
  /** Which of the moments that players mark themselves. */
  marker: z.string().min(1).max(MARKER_MAX_LENGTH).exactOptional(),
})
/**
 * One message for the whole union instead of the complaints of every member. The example has to be
 * valid where it is shown: only the list with the moment condition is longer than the clock
 * conditions, so camera ranges are told `lastSec: 5`.
 */
const condition = (schemas: readonly z.ZodType[]) => ({
  error: `expected one condition, such as { ${schemas.length > clockConditions.length ? 'moment: kill' : 'lastSec: 5'} }`,
})

interface Timed {
  on: object
  durationSec?: number
  durationPct?: number
}
type Report = (message: string, path: readonly PropertyKey[]) => void
/**
 * Paths are given relative to the record under check; zod puts the place of that record in front,
 * as in "triggers.0.durationSec".
 */
const reporter =
  (context: z.RefinementCtx): Report =>
  (message, path) =>
    context.addIssue({ code: 'custom', message, path: [...path] })

const holdsTwice = ({ durationSec, durationPct }: Timed, report: Report) => {
  if (durationSec !== undefined && durationPct !== undefined)
    report('give durationSec or durationPct, not both', ['durationPct'])
}
/**
 * These two conditions already fix the end, so a hold would contradict them. Without a hold there
 * is nothing to check, and for a moment condition neither key is found.
 */
function endsByItself(timed: Timed, what: string, report: Report) {
  if (timed.durationSec === undefined && timed.durationPct === undefined) return
  if ('wholeClip' in timed.on) report(`a whole-clip ${what} already runs for the whole clip`, ['on', 'wholeClip'])
  if ('firstSec' in timed.on) report('the first seconds of the clip already say how long it runs', ['on', 'firstSec'])
}

/**
 * Shared by camera ranges and triggers. Both fields may be missing; that not both are given is
 * checked by `holdsTwice`, since a field cannot see its neighbor.
 */
const hold = { durationSec: upTo(SECONDS_MAX).exactOptional(), durationPct: upTo(1).exactOptional() }

const cameraRange = z
  .strictObject({ on: z.union(clockConditions, condition(clockConditions)), ...hold })
  .superRefine((range, context) => {
    holdsTwice(range, reporter(context))
    endsByItself(range, 'range', reporter(context))
  })

const radiusPercent = within(0, 0.5).exactOptional()
const cameraBorder = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('none') }),
  z.strictObject({
    kind: z.literal('color'),
    color: opaqueColor,
    thicknessPercent: within(0.01, 0.15),
    radiusPercent,
  }),
  z.strictObject({ kind: z.literal('image'), assetId: assetIdSchema, radiusPercent }),
])

/**
 * Shares of the frame. A box from 0.5 with width 0.6 ends at 1.1 and is refused; 0.5 with
 * 0.5000000001 is within the slack.
 */
const cameraBox = z
  .strictObject({
    xPercent: within(0, 1),
    yPercent: within(0, 1),
    widthPercent: within(0.05, 1),
    heightPercent: within(0.05, 1),
  })
  .refine(
    (box) => Math.max(box.xPercent + box.widthPercent, box.yPercent + box.heightPercent) <= 1 + EDGE_SLACK,
    'the camera box reaches outside the frame',
  )
const cameraCrop = z
  .strictObject({ xPercent: within(0, 1), yPercent: within(0, 1), widthPercent: upTo(1), heightPercent: upTo(1) })
  .refine(
    (crop) => Math.max(crop.xPercent + crop.widthPercent, crop.yPercent + crop.heightPercent) <= 1,
    'the crop reaches outside the camera frame',
  )

/** Unknown keys are dropped here: older templates still have some. */
export const facecamSchema = z
  .object({
    enabled: flag.exactOptional(),
    box: cameraBox.exactOptional(),
    crop: cameraCrop.exactOptional(),
    border: cameraBorder.exactOptional(),
    shows: z.array(cameraRange).max(32).exactOptional(),
  })
  .prefault({})

/** A tenth of the clip stays in sight. */
const clipBox = z
  .strictObject({
    xPercent: within(-3, 1),
    yPercent: within(-3, 1),
    widthPercent: within(CLIP_BOX_MIN_SIZE, CLIP_BOX_MAX_SIZE),
    heightPercent: within(CLIP_BOX_MIN_SIZE, CLIP_BOX_MAX_SIZE),
  })
  .refine(
    (box) =>
      Math.max(box.xPercent, box.yPercent) <= 0.9 + EDGE_SLACK &&
      Math.min(box.xPercent + box.widthPercent, box.yPercent + box.heightPercent) >= 0.1 - EDGE_SLACK,
    'too little of the clip box is on the frame',
  )
/**
 * The box may be larger than the frame and start outside it: from -2.9 with width 3 it ends at 0.1
 * and passes, from -2.95 it ends at 0.05 and is refused.
 */
export const clipSchema = z.strictObject({ box: clipBox.exactOptional() }).prefault({})

const textOfUpTo = (contentMax: number) =>
  z.strictObject({
    content: line(contentMax),
    font: z
      .union([z.enum(PACK_FONT_NAMES), z.strictObject({ userFontId: uuid('expected a user font uuid') })])
      .default('Uncut Sans'),
    sizeUnits: upTo(TEXT_SIZE_MAX).default(56),
    weight: z.literal(FONT_WEIGHTS).default(700),
    uppercase: flag.default(false),
    color: color.default('#FFFFFF'),
    /** Players write this text for each clip; `content` shows them an example. */
    perVideo: flag.exactOptional(),
  })

/**
 * Spread into every element type by `shape`. Thanks to the defaults, code that reads a checked
 * element finds all of these fields set.
 */
const base = {
  id,
  name: line(ELEMENT_NAME_MAX),
  anchor: z.enum(ANCHORS).default('center'),
  xPercent: within(-1, 1).default(0),
  yPercent: within(-1, 1).default(0),
  rotationDeg: within(-180, 180).default(0),
  opacity: within(0, 1).default(1),
  enter: z.enum(ELEMENT_ANIMATIONS).default('fade'),
  exit: z.enum(ELEMENT_ANIMATIONS).default('fade'),
}
const size = { sizeUnits: upTo(UNITS_MAX).default(160) }
const fill = { fill: color.default('#8B5CF6') }
const stroke = {
  stroke: z.strictObject({ color: color.default('#FFFFFF'), widthUnits: upTo(64).default(4) }).exactOptional(),
}
const corner = { cornerRadiusUnits: within(0, 240).default(0) }
/** Decides in place of the corner's radius when there is one. */
const roundness = { roundness: within(0, 1).exactOptional() }
/**
 * `Object.hasOwn` keeps out names that every object inherits, such as "toString". The check needs
 * the whole table of drawings, so importing this module loads it too.
 */
const icon = {
  icon: z.string().refine((name) => Object.hasOwn(STYLE_PACK_ICON_PATHS, name), 'there is no icon of this name'),
  iconColor: color.default('#FFFFFF'),
  iconSizeUnits: upTo(UNITS_MAX).exactOptional(),
  iconWeight: z.literal(FONT_WEIGHTS).exactOptional(),
}

/** `extra` is given to every element, `image` says how a picture is named. */
export function buildElementSchema<Image extends z.ZodRawShape, Extra extends z.ZodRawShape>(
  image: Image,
  extra: Extra,
  contentMax = TEXT_CONTENT_MAX,
) {
  const text = { text: textOfUpTo(contentMax) }
  // `extra` is spread last and therefore wins over a field of the same name. The records are
  // strict: a field of another type, such as `sizeUnits` beside `text`, is refused, not ignored.
  const shape = <Type extends string, Fields extends z.ZodRawShape>(type: Type, fields: Fields) =>
    z.strictObject({ ...base, type: z.literal(type), ...fields, ...extra })
  // `type` picks the one schema that is applied, so the issues speak of that type only.
  return z.discriminatedUnion('type', [
    shape('circle', { ...size, ...fill, ...stroke }),
    shape('square', {
      ...size,
      heightUnits: upTo(UNITS_MAX).exactOptional(),
      ...fill,
      ...stroke,
      ...corner,
      ...roundness,
    }),
    shape('pentagon', { ...size, ...fill, ...stroke, ...roundness }),
    shape('star', { ...size, ...fill, ...stroke, ...roundness }),
    shape('triangle-acute', { ...size, ...fill, ...stroke, ...roundness }),
    shape('triangle-obtuse', { ...size, ...fill, ...stroke, ...roundness }),
    shape('icon-badge', { ...size, ...fill, ...stroke, ...corner, ...roundness, ...icon }),
    shape('icon-badge-text', { ...size, ...fill, ...stroke, ...corner, ...roundness, ...icon, ...text }),
    shape('icon-text', { ...icon, ...text }),
    shape('text', { ...text, maxWidthPercent: upTo(1).default(0.8) }),
    shape('image', { ...size, ...corner, ...roundness, ...stroke, ...image }),
  ])
}

export const elementSchema = buildElementSchema({ assetId: assetIdSchema }, {})

/** A sound of the service's own, or one that a player uploaded. */
export const soundRefSchema = z.union([
  z.strictObject({ kestovaSound: kebab('expected a lower-case kebab-case slug') }),
  z.strictObject({ soundAssetId: assetIdSchema }),
])

export const soundSchema = z.strictObject({
  id,
  name: line(ELEMENT_NAME_MAX),
  sound: soundRefSchema,
  volume: within(0, SOUND_VOLUME_MAX).default(1),
  offsetSec: within(-10, 10).default(0),
})

/**
 * Must stay longer than `clockConditions`, since `condition` tells the two lists apart by their
 * length.
 */
const anyCondition = [momentCondition, ...clockConditions] as const

export const triggerSchema = z
  .strictObject({
    /** Elements and sounds, in the order in which they are drawn. */
    elementIds: z.array(z.string().min(1).max(ID_MAX)).min(1).max(24),
    on: z.union(anyCondition, condition(anyCondition)),
    ...hold,
    leadSec: within(-10, 10).default(0),
  })
  .superRefine((trigger, context) => {
    const report = reporter(context)
    holdsTwice(trigger, report)
    // Clock conditions skip this check, so they may hold for a share of the clip and for longer
    // than a moment may.
    if ('moment' in trigger.on) checkMomentTrigger(trigger, trigger.on, report)
    endsByItself(trigger, 'trigger', report)
  })

/**
 * A missing `durationSec` counts as 0 here and so passes the limit. The limit of 30 seconds comes
 * on top of the wider one in `hold`, which clock triggers share.
 */
function checkMomentTrigger(
  { durationSec = 0, durationPct }: Timed,
  on: z.infer<typeof momentCondition>,
  report: Report,
) {
  if (on.marker !== undefined && on.moment !== 'custom')
    report('only a custom moment is named by a marker', ['on', 'marker'])
  if (durationPct !== undefined)
    report('a moment trigger holds for seconds; a share of the clip is for clock triggers', ['durationPct'])
  if (durationSec > MOMENT_HOLD_MAX_SEC)
    report(`a moment trigger holds for at most ${MOMENT_HOLD_MAX_SEC} seconds`, ['durationSec'])
}

/**
 * Only the fields by themselves. The types below are derived from this schema, and the rules
 * across fields are added in `stylePackSchema`.
 */
const packFields = z.strictObject({
  id,
  name: line(64),
  schemaVersion: z.literal(STYLE_PACK_SCHEMA_VERSION),
  description: z.string().trim().max(280).exactOptional(),
  tokens: tokensSchema,
  captions: captionsSchema,
  facecam: facecamSchema,
  clip: clipSchema,
  maxOverlays: z.int().min(1).max(24).default(6),
  maxSounds: z.int().min(1).max(32).default(12),
  format: z.enum(PACK_FORMATS).default('source'),
  elements: z.array(elementSchema).max(64).default([]),
  sounds: z.array(soundSchema).max(MAX_PACK_SOUNDS).default([]),
  triggers: z.array(triggerSchema).max(32).default([]),
})

/**
 * The type of the checked result: fields with a default are always there, those with
 * `exactOptional` may be missing.
 */
export type StylePack = z.infer<typeof packFields>
export type PackElement = StylePack['elements'][number]
export type ElementType = PackElement['type']
export type PackText = z.infer<ReturnType<typeof textOfUpTo>>
export type PackFont = PackText['font']
export type PackSound = StylePack['sounds'][number]
export type SoundRef = PackSound['sound']
export type PackTrigger = StylePack['triggers'][number]
export type TriggerCondition = PackTrigger['on']
export type PackTokens = StylePack['tokens']
export type PackCaptions = StylePack['captions']
export type PackFacecam = StylePack['facecam']
export type CameraRange = NonNullable<PackFacecam['shows']>[number]
export type ClipBox = NonNullable<StylePack['clip']['box']>

/**
 * Takes letters of either case, so "{Label}" is found and refused by name, while "{game_name}"
 * does not match and counts as stray braces. The `g` flag is required by `matchAll` and
 * `replaceAll`; with `test` it would carry its position from one call to the next.
 */
const TOKEN = /\{([a-z]+)\}/gi

const textTokensOf = (content: string) => [...content.matchAll(TOKEN)].map(([, name = '']) => name)
export const isTextToken = (name: string): name is TextToken => (TEXT_TOKENS as readonly string[]).includes(name)
/** A brace that belongs to no token would be drawn as it stands. */
export const hasStrayBrace = (content: string) => /[{}]/.test(content.replaceAll(TOKEN, ''))
/**
 * The value comes from a function, so a "$&" in a player's name is put in as it is and not read as
 * a replacement pattern.
 */
export const replaceTokens = (content: string, valueOf: (name: string) => string) =>
  content.replaceAll(TOKEN, (_, name: string) => valueOf(name))

export const textOf = (element: PackElement): PackText | undefined => ('text' in element ? element.text : undefined)
export const userFontIdOf = (font: PackFont) => (typeof font === 'string' ? undefined : font.userFontId)

/** True when it does something to a clip even without elements and sounds. */
export const changesFrame = ({ format, clip, captions, facecam }: StylePack) =>
  format !== 'source' || clip.box !== undefined || captions.enabled === true || facecam.enabled === true

export const stylePackSchema = packFields.superRefine((pack, context) => {
  const report = reporter(context)
  const { elements, sounds, triggers } = pack
  // An empty template is fine as long as it changes the frame itself; one with elements or sounds
  // also needs a trigger, or nothing would ever be drawn or played.
  const isEmpty = elements.length + sounds.length === 0
  if (isEmpty && !changesFrame(pack))
    report('a template needs an element, a sound, captions, the camera, a clip box or a frame size', ['elements'])
  if (!isEmpty && triggers.length === 0)
    report('a template with elements or sounds needs a rule that draws them', ['triggers'])

  // Elements go first, sounds second and triggers last: a sound is compared with all element ids,
  // and a trigger may name anything from both sets.
  const elementIds = new Set<string>()
  for (const [index, element] of elements.entries()) {
    if (elementIds.has(element.id)) report(`two elements answer to the id "${element.id}"`, ['elements', index, 'id'])
    elementIds.add(element.id)
    checkContent(textOf(element)?.content ?? '', (message) => report(message, ['elements', index, 'text', 'content']))
  }
  const soundIds = new Set<string>()
  for (const [index, sound] of sounds.entries()) {
    // Triggers name elements and sounds in one list, so an id must be unique across both. The
    // clash is reported at the later one, the sound.
    if (elementIds.has(sound.id) || soundIds.has(sound.id))
      report(`two elements answer to the id "${sound.id}"`, ['sounds', index, 'id'])
    soundIds.add(sound.id)
  }
  for (const [index, trigger] of triggers.entries())
    checkMembers(trigger, { elementIds, soundIds }, (message, path) => report(message, ['triggers', index, ...path]))
})

/**
 * Both rules can speak up for one text: "{foo}}" has an unknown token and, once that is taken out,
 * a brace left over.
 */
function checkContent(content: string, report: (message: string) => void) {
  for (const name of textTokensOf(content)) if (!isTextToken(name)) report(`"{${name}}" is not a text token`)
  if (hasStrayBrace(content)) report('a brace that is not part of a token would be drawn as text')
}

function checkMembers(
  trigger: PackTrigger,
  known: { elementIds: ReadonlySet<string>; soundIds: ReadonlySet<string> },
  report: Report,
) {
  const holdField = (['durationSec', 'durationPct'] as const).find((name) => trigger[name] !== undefined)
  // One drawn element among the sounds is enough to give the hold a meaning. An unknown id also
  // makes this false, so such a rule is only told about the id.
  if (holdField && trigger.elementIds.every((each) => known.soundIds.has(each)))
    report('a rule that only plays sounds has no hold: a sound plays for its own length', [holdField])
  for (const [index, each] of trigger.elementIds.entries()) {
    const path = ['elementIds', index]
    if (!known.elementIds.has(each) && !known.soundIds.has(each))
      report(`no element in this template has the id "${each}"`, path)
    // `indexOf` gives the first place of an id, so in a, b, a only the last entry is reported, as
    // 0 is less than 2.
    if (trigger.elementIds.indexOf(each) < index) report(`this trigger already draws "${each}"`, path)
  }
}

/** A template that cannot be used, with every reason. */
export class StylePackError extends Error {
  override name = 'StylePackError'
  readonly issues: readonly string[]

  /**
   * With a single reason the message is also the only issue, so readers of `issues` need no
   * special case.
   */
  constructor(message: string, issues: readonly string[] = [message]) {
    super(message)
    this.issues = issues
  }
}

/** Checks what was read from a file or the service, and fills in what it leaves to the defaults. */
export function validateStylePack(value: unknown): StylePack {
  const { data, error } = stylePackSchema.safeParse(value)
  if (data) return data
  // An issue becomes "elements.1.id: two elements answer to ...". One that concerns the whole
  // template has an empty path, which the filter drops so that no colon is left in front.
  const issues = error?.issues.map(({ path, message }) => [path.join('.'), message].filter(Boolean).join(': ')) ?? []
  throw new StylePackError(issues.join('; '), issues)
}
