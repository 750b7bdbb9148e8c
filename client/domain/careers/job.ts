/*
 * Gives the careers code its types, the statuses as a list that exists at run time, and the fields
 * of an application.
 */
import type { ApplicationStatus } from '../../../shared/service/careers.ts'

export type { ApplicationStatus, JobApplication, JobPosting } from '../../../shared/service/careers.ts'

/**
 * `satisfies` refuses an unknown status, but one missing here goes unnoticed.
 */
export const APPLICATION_STATUSES = [
  'NEW',
  'REVIEWED',
  'REJECTED',
  'ACCEPTED',
] as const satisfies readonly ApplicationStatus[]

/** What somebody who applies sends; empty texts are left out. */
export interface NewApplication {
  readonly applicantName: string
  readonly email: string
  readonly phone: string
  readonly coverLetter: string
  readonly usCitizen: boolean
  readonly stateOfResidence: string
  readonly notes: string
  readonly resume: File
  readonly requestKey: string
}
