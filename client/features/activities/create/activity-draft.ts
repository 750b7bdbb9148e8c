/*
 * Holds what a host enters for a new activity and turns it into the request that creates it.
 * Problems are derived from the current input, but stay hidden until the check for their step has
 * been called, and that check also tells whether the host can go on. The game and the image are
 * kept beside the fields, since the request takes only the game's id and leaves the image out. A
 * draft can be filled from an earlier one or emptied again.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { writeServiceTime } from '../../../../shared/service-time.ts'
import type { NewActivity } from '../../../domain/activities/activities-api.ts'
import type { JoinInstructionType } from '../../../domain/activities/activity.ts'
import type { Game } from '../../../domain/games/game.ts'
import { instructionProblem } from '../form/activity-rules.ts'

const HOUR_MS = 3_600_000
/**
 * In hours: '3d' is 72, which toRequest multiplies by HOUR_MS to get 259,200,000 ms.
 */
export const DURATIONS = { '12h': 12, '1d': 24, '3d': 72, '1w': 168 } as const
export type Duration = keyof typeof DURATIONS

export const MAX_QUESTIONS = 10

/**
 * A function, so that each draft and each reset gets its own array of questions.
 */
const newFields = () => ({
  title: '',
  description: '',
  capacity: 5,
  privacy: 'PUBLIC' as 'PUBLIC' | 'PRIVATE',
  instructionType: 'DISCORD' as JoinInstructionType,
  instructionValue: '',
  timed: false,
  duration: '1d' as Duration,
  showHostStream: false,
  queueEnabled: true,
  hostParticipating: true,
  activityType: 'STANDARD' as 'STANDARD' | 'TOURNAMENT',
  questions: [] as { readonly id: string; prompt: string }[],
})

export function createActivityDraft() {
  const fields = reactive(newFields())
  const game = shallowRef<Game>()
  const image = shallowRef<{ readonly file: File; readonly url: string }>()
  /** Errors are only shown after the host has tried to continue. */
  const isJudged = reactive({ details: false, access: false })

  const titleProblem = computed(() => (fields.title.trim() ? undefined : 'titleRequired'))
  const gameProblem = computed(() => (game.value ? undefined : 'gameRequired'))
  const accessProblem = computed(() => instructionProblem(fields.instructionType, fields.instructionValue))
  /** Hides the problem while the way to join is being typed. */
  const reconsiderAccess = () => (isJudged.access = false)
  watch(() => [fields.instructionType, fields.instructionValue], reconsiderAccess)

  function setImage(file?: File) {
    // An object URL keeps its file in memory until it is revoked, so the old one is released
    // before it is replaced. Without a file, this just removes the image.
    if (image.value) URL.revokeObjectURL(image.value.url)
    image.value = file && { file, url: URL.createObjectURL(file) }
  }

  return {
    fields,
    game,
    image,
    setImage,
    problems: computed(() => ({
      title: isJudged.details ? titleProblem.value : undefined,
      game: isJudged.details ? gameProblem.value : undefined,
      instruction: isJudged.access ? accessProblem.value : undefined,
    })),
    hasWork: computed(() => fields.title.trim() !== '' || fields.description.trim() !== '' || game.value !== undefined),
    areDetailsFine() {
      isJudged.details = true
      return !titleProblem.value && !gameProblem.value
    },
    isAccessFine() {
      isJudged.access = true
      return !accessProblem.value
    },
    reconsiderAccess,
    resume(begun: { fields: Partial<typeof fields>; game?: Game | undefined }) {
      // Only the fields that were given are overwritten; the others keep their current values.
      Object.assign(fields, begun.fields)
      game.value = begun.game
    },
    reset() {
      // The values are copied into the same reactive object, because the watcher, the computed
      // values and the callers hold on to it.
      Object.assign(fields, newFields())
      game.value = undefined
      setImage()
      Object.assign(isJudged, { details: false, access: false })
    },
    toRequest(now: Date): NewActivity {
      const description = fields.description.trim()
      // Blank prompts are dropped before they are counted, so a private activity with nothing but
      // blank questions sends none.
      const prompts = fields.questions.map(({ prompt }) => prompt.trim()).filter(Boolean)
      const hasQuestions = fields.privacy === 'PRIVATE' && prompts.length > 0
      // Spreading false or an empty string adds no key, so parts that don't apply are absent from
      // the request instead of empty.
      return {
        title: fields.title.trim(),
        externalGameId: game.value?.externalGameId ?? '',
        desiredMemberCount: fields.capacity,
        privacy: fields.privacy,
        joinInstructionType: fields.instructionType,
        joinInstructionValue: fields.instructionValue.trim(),
        showHostStream: fields.showHostStream,
        queueEnabled: fields.queueEnabled,
        hostParticipating: fields.hostParticipating,
        ...(fields.activityType === 'TOURNAMENT' && {
          activityType: fields.activityType,
          bracketSeedingMode: 'ROSTER_ORDER',
        }),
        ...(description && { description }),
        ...(fields.timed && {
          expiresAt: writeServiceTime(new Date(now.getTime() + DURATIONS[fields.duration] * HOUR_MS)),
        }),
        ...(hasQuestions && { questions: prompts.map((prompt) => ({ prompt })) }),
      }
    },
  }
}
export type ActivityDraft = ReturnType<typeof createActivityDraft>

export const createSteps = () => ref<'type' | 'details' | 'access'>('type')
