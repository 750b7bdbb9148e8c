import { computed, reactive, shallowRef } from 'vue'
import { readServiceTime, writeServiceTime } from '../../../../shared/service-time.ts'
import type { ActivityFields } from '../../../domain/activities/activities-api.ts'
import type { Activity } from '../../../domain/activities/activity.ts'
import { instructionProblem, MIN_CAPACITY } from '../form/activity-rules.ts'

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** The value of a field for date and time, in the player's time zone. */
export function localTimeOf(serviceTime: string | null | undefined): string {
  const time = new Date(readServiceTime(serviceTime ?? ''))
  if (Number.isNaN(time.getTime())) return ''
  const day = [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('-')
  return `${day}T${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
}

const fieldsOf = (activity: Activity) => ({
  title: activity.title,
  description: activity.description ?? '',
  capacity: activity.desiredMemberCount,
  instructionType: activity.joinInstructionType ?? ('DISCORD' as const),
  instructionValue: activity.joinInstructionValue ?? '',
  expiry: localTimeOf(activity.expiresAt),
  showHostStream: activity.showHostStream,
  queueEnabled: activity.queueEnabled,
})
type Fields = ReturnType<typeof fieldsOf>

/** The value that is sent for each field. An empty way to join isn't sent, so that the old one stays. */
const written: Readonly<Record<keyof Fields, (fields: Fields) => Partial<ActivityFields>>> = {
  title: ({ title }) => ({ title: title.trim() }),
  description: ({ description }) => ({ description: description.trim() }),
  capacity: ({ capacity }) => ({ desiredMemberCount: capacity }),
  instructionType: () => ({}),
  instructionValue: ({ instructionType, instructionValue }) =>
    instructionValue.trim()
      ? { joinInstructionType: instructionType, joinInstructionValue: instructionValue.trim() }
      : {},
  expiry: ({ expiry }) => (expiry ? { expiresAt: writeServiceTime(new Date(expiry)) } : {}),
  showHostStream: ({ showHostStream }) => ({ showHostStream }),
  queueEnabled: ({ queueEnabled }) => ({ queueEnabled }),
}

/** The form to edit an activity. Sends only changed fields, because others may have been changed in another window. */
export function editActivity(activity: Activity, joinedCount: () => number) {
  const before = fieldsOf(activity)
  const fields = reactive({ ...before })
  const names = Object.keys(written) as (keyof Fields)[]
  const changed = computed(() =>
    names.filter(
      (name) =>
        fields[name] !== before[name] ||
        (name === 'instructionValue' && fields.instructionType !== before.instructionType),
    ),
  )

  const minCapacity = computed(() => Math.max(joinedCount(), MIN_CAPACITY))
  const problems = computed(() => ({
    title: fields.title.trim() ? undefined : 'create.validation.titleRequired',
    capacity: fields.capacity < minCapacity.value ? 'manage.capacityBelowJoined' : undefined,
    instructionValue: fields.instructionValue.trim()
      ? instructionProblem(fields.instructionType, fields.instructionValue)
      : undefined,
    expiry: expiryProblem(),
  }))
  function expiryProblem() {
    if (!activity.timed) return undefined
    if (!fields.expiry) return 'manage.expiryRequired'
    return Date.parse(fields.expiry) > Date.now() ? undefined : 'manage.expiryPast'
  }

  /** The fields as they were when the host last tried to save. */
  const judged = shallowRef<Fields>()
  const isAsJudged = (name: string) => fields[name as keyof Fields] === judged.value?.[name as keyof Fields]
  return reactive({
    fields,
    minCapacity,
    isDirty: computed(() => changed.value.length > 0),
    /** The changed fields as they stand in the form, for `resume`. */
    get written(): Partial<Fields> {
      return Object.fromEntries(changed.value.map((name) => [name, fields[name]]))
    },
    resume: (left: Partial<Fields>) => void Object.assign(fields, left),
    /** Errors are only shown after the host has tried to save, and until the field is changed. */
    problems: computed((): Partial<typeof problems.value> =>
      Object.fromEntries(Object.entries(problems.value).filter(([name]) => isAsJudged(name))),
    ),
    /** The changed fields; undefined if any is invalid. */
    changes(): Partial<ActivityFields> | undefined {
      judged.value = { ...fields }
      if (Object.values(problems.value).some(Boolean)) return undefined
      return Object.assign({}, ...changed.value.map((name) => written[name](fields)))
    },
  })
}
