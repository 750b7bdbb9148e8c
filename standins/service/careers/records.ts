/** A job at Kestova, open or closed. */
export interface JobPosting {
  id: string
  title: string
  /** In Markdown. */
  description: string
  status: 'OPEN' | 'CLOSED'
  salary: string | null
  /** A day, such as 2026-12-24. */
  postDate: string
  /**
   * The key of the request that made this job, by which a repeated request finds it. Sample jobs
   * have none.
   */
  requestKey?: string
}

export const APPLICATION_STATUSES = ['NEW', 'REVIEWED', 'REJECTED', 'ACCEPTED'] as const

export interface JobApplication {
  id: string
  jobId: string
  applicantName: string
  email: string
  phone: string | null
  coverLetter: string | null
  notes: string | null
  usCitizen: boolean
  stateOfResidence: string
  status: (typeof APPLICATION_STATUSES)[number]
  createdAt: string
  requestKey?: string
  /**
   * `file` is the path among the stored files, and `name` is what the download is called.
   */
  resume: { file: string; name: string }
}
