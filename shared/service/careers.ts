import type { Page, PageQuery } from './pages.ts'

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

export interface JobPostingFields extends Omit<JobPosting, 'id' | 'salary'> {
  readonly salary: string | null
}

export type ApplicationStatus = 'NEW' | 'REVIEWED' | 'REJECTED' | 'ACCEPTED'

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

/** `sort` is a field and a direction, such as "postDate,desc". */
interface SortedPageQuery extends PageQuery {
  readonly sort?: string | undefined
}

export interface CareerCalls {
  /** Only admins see jobs that aren't open. */
  'GET /api/careers/jobs': {
    query: SortedPageQuery & { status?: JobPosting['status'] | undefined }
    answer: Page<JobPosting>
  }
  'GET /api/careers/jobs/:id': { answer: JobPosting }
  'POST /api/careers/jobs': { body: JobPostingFields; answer: JobPosting }
  'PATCH /api/careers/jobs/:id': { body: Partial<JobPostingFields> }

  'POST /api/careers/jobs/:id/applications': {
    form: {
      applicantName: string
      email: string
      phone?: string | undefined
      coverLetter?: string | undefined
      usCitizen: 'true' | 'false'
      stateOfResidence: string
      notes?: string | undefined
      resume: File
    }
  }
  'GET /api/careers/applications': {
    query: SortedPageQuery & { jobPostingId?: string | undefined; status?: ApplicationStatus | undefined }
    answer: Page<JobApplication>
  }
  'PATCH /api/careers/applications/:id/status': {
    body: { status: ApplicationStatus }
    answer: Pick<JobApplication, 'status'>
  }
  'GET /api/careers/applications/:id/resume': { answer: Blob }
}
