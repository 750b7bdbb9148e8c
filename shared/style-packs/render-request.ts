import { z } from 'zod'
import { assetIdSchema, buildElementSchema, soundRefSchema, textOf } from './pack.ts'
import { SCENE_MAX_SEC, SOUND_PLAY_MAX_SEC } from './planning.ts'

/** What the program asks of the service for one clip: films of everything that moves, and the sounds to play. */

const seconds = z.number().min(0)
const side = z.int().min(2).max(7680)
/** Names of games and players may be longer than the tokens that they stand for. */
const WRITTEN_TEXT_MAX = 8000
/**
 * Each frame writes all texts anew. Two minutes of 24 texts that fill their fields take 69 million letters at 120 frames
 * a second.
 */
const MOST_WRITTEN_LETTERS = 70_000_000

export const sceneElementSchema = buildElementSchema(
  { assetId: assetIdSchema },
  {
    fromSec: seconds,
    durationSec: z
      .number()
      .positive()
      .max(SCENE_MAX_SEC + 1),
  },
  WRITTEN_TEXT_MAX,
)

const overlay = z
  .object({
    overlayIndex: z.int().min(0),
    startSec: seconds,
    elements: z.array(sceneElementSchema).min(1).max(24),
    frame: z.object({
      width: side,
      height: side,
      fps: z.number().positive().max(240),
      durationInFrames: z.int().positive(),
    }),
  })
  .refine(({ elements, frame }) => {
    const letters = elements.reduce((sum, element) => sum + (textOf(element)?.content.length ?? 0), 0)
    return letters * frame.durationInFrames <= MOST_WRITTEN_LETTERS
  }, 'The texts are too long for so many frames')

export const renderJobRequestSchema = z.object({
  clipBasename: z.string().min(1).max(255),
  packId: z.string().min(1).max(64),
  /** The same for templates that look the same, whatever they sound like. */
  packHash: z.string().regex(/^[0-9a-f]{64}$/),
  overlays: z.array(overlay).max(24),
  sounds: z
    .array(
      z.object({
        ref: soundRefSchema,
        startSec: seconds,
        playedSec: z.number().positive().max(SOUND_PLAY_MAX_SEC),
        gain: z.number().min(0).max(2),
      }),
    )
    .max(32)
    .exactOptional(),
})

export type RenderJobRequest = z.infer<typeof renderJobRequestSchema>

/** The service's answer. `jobIds` and `sounds` follow the order of what was asked for. */
export interface RenderJobAnswer {
  jobIds: string[]
  enqueued: number
  /** Jobs whose film was there already. */
  alreadyRendered: string[]
  sounds: { index: number; url: string; playedSec: number }[]
}
