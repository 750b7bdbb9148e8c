export type {
  Activity,
  ActivityQuestion,
  ActivityStatus,
  HostStream,
  JoinInstructionType,
  MembershipStatus,
  RosterEntry,
} from '../../../shared/service/activities.ts'

const ACTIVITY_ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

/** An address names an activity by its id, or else by its host's own words. */
export const isActivityId = (idOrSlug: string): boolean => ACTIVITY_ID.test(idOrSlug)

const GRADIENTS = [
  'linear-gradient(150deg, #115e59, #042f2e)',
  'linear-gradient(150deg, #3f6212, #1a2e05)',
  'linear-gradient(150deg, #5b21b6, #2e1065)',
  'linear-gradient(150deg, #9d174d, #500724)',
] as const

/** What stands behind an activity without a picture: the same on every screen. */
export function activityGradient(id: string): string {
  const sum = Array.from(id).reduce((total, character) => total + character.charCodeAt(0), 0)
  return GRADIENTS[sum % GRADIENTS.length] ?? GRADIENTS[0]
}

const plainName = (name: string | null | undefined) => name?.trim().toLowerCase() ?? ''

/** Whether two games' names mean the same one; a missing name never does. */
export const namesMatch = (one: string | null | undefined, other: string | null | undefined): boolean =>
  plainName(one) !== '' && plainName(one) === plainName(other)
