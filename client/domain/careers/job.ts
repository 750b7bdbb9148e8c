export interface JobPosting {
  readonly id: string
  readonly title: string
  /** Markdown. */
  readonly description: string
  readonly status: 'OPEN' | 'CLOSED'
  readonly salary?: string | null
  /** A day, such as "2026-03-04". */
  readonly postDate: string
}
export type JobPostingFields = Omit<JobPosting, 'id'>

export const APPLICATION_STATUSES = ['NEW', 'REVIEWED', 'REJECTED', 'ACCEPTED'] as const
export type ApplicationStatus = (typeof APPLICATION_STATUSES)[number]

export interface JobApplication {
  readonly id: string
  readonly jobTitle: string
  readonly applicantName: string
  readonly email: string
  readonly phone?: string | null
  readonly coverLetter?: string | null
  readonly notes?: string | null
  readonly usCitizen: boolean
  /** In two letters. */
  readonly stateOfResidence: string
  readonly status: ApplicationStatus
  readonly createdAt: string
}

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
