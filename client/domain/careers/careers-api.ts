/*
 * Wraps the service's job posting and application endpoints in one object of functions. Each
 * starts its request through `ask`, or `askFile` for the resume, and hands the promise to `logged`
 * with the line to write on failure. Empty filters, sort orders and optional form texts become
 * undefined on the way.
 */
import type { ApplicationStatus, JobPosting, JobPostingFields } from '../../../shared/service/careers.ts'
import { ask } from '../../core/service/ask.ts'
import { askFile } from '../../core/service/ask-file.ts'
import { logged } from '../../core/service/quiet.ts'
import type { NewApplication } from './job.ts'

/**
 * Five minutes, 5 × 60,000 = 300,000 ms. It covers file transfers both ways: an application sent
 * with its resume, and a resume fetched back.
 */
const TRANSFER_MS = 5 * 60_000
const JOB = { id: '', title: '', description: '', postDate: '' } as const

async function download(id: string) {
  const timeoutMs = TRANSFER_MS
  // The caller gets "resume" as the name when the answer brings none.
  const { blob, fileName = 'resume' } = await askFile('GET /api/careers/applications/:id/resume', { id }, { timeoutMs })
  return { blob, fileName }
}

/** Every call fails with what the service said, after a line in the log. */
export const useCareersApi = () => ({
  /** Sent again with the same key, because its answer was lost, it counts once. */
  createJobPosting: (posting: JobPostingFields, requestKey: string) =>
    logged(
      ask('POST /api/careers/jobs', { body: posting }, { requestKey, needs: { id: '' } }),
      'Error creating job posting:',
    ),
  // Only the fields in `changes` are sent. Unlike creation, this passes no request key.
  updateJobPosting: (id: string, changes: Partial<JobPostingFields>) =>
    logged(ask('PATCH /api/careers/jobs/:id', { id, body: changes }), 'Error updating job posting:'),
  // An empty status or sort stands for "no choice" and is sent as undefined.
  getManagedJobPostings: (page: number, size: number, status: JobPosting['status'] | '', sort: string) =>
    logged(
      ask(
        'GET /api/careers/jobs',
        { query: { page, size, status: status || undefined, sort: sort || undefined } },
        { needs: { content: [JOB] } },
      ),
      'Error fetching managed job postings:',
    ),
  // Asks the same endpoint as the managed list but names no status, so the service decides which
  // postings come back.
  getPublicJobPostings: (page: number, size: number, sort: string) =>
    logged(
      ask('GET /api/careers/jobs', { query: { page, size, sort: sort || undefined } }, { needs: { content: [JOB] } }),
      'Error fetching job postings:',
    ),
  getJobPosting: (id: string) =>
    logged(ask('GET /api/careers/jobs/:id', { id }, { needs: JOB }), 'Error fetching job posting:'),
  // The key is split off from the fields, so that it travels as a request option and not as a form
  // entry. `usCitizen` is written out as text, so a "no" is sent as "false" and not dropped like
  // an empty phone number.
  submitApplication: (id: string, { requestKey, ...application }: NewApplication) =>
    logged(
      ask(
        'POST /api/careers/jobs/:id/applications',
        {
          id,
          form: {
            ...application,
            phone: application.phone || undefined,
            coverLetter: application.coverLetter || undefined,
            usCitizen: application.usCitizen ? 'true' : 'false',
            notes: application.notes || undefined,
          },
        },
        { requestKey, timeoutMs: TRANSFER_MS },
      ),
      'Error submitting job application:',
    ),
  getApplications: (page: number, size: number, jobPostingId: string, status: ApplicationStatus | '', sort: string) =>
    logged(
      ask(
        'GET /api/careers/applications',
        {
          query: {
            page,
            size,
            jobPostingId: jobPostingId || undefined,
            status: status || undefined,
            sort: sort || undefined,
          },
        },
        { needs: { content: [{ id: '' }] } },
      ),
      'Error fetching job applications:',
    ),
  updateApplicationStatus: (id: string, status: ApplicationStatus) =>
    logged(
      ask('PATCH /api/careers/applications/:id/status', { id, body: { status } }, { needs: { status: '' } }),
      'Error updating application status:',
    ),
  downloadResume: (id: string) => logged(download(id), 'Error downloading resume:'),
})
