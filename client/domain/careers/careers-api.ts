import { fileNameFromDisposition } from '../../core/service/file-name.ts'
import {
  api,
  authJsonConfig,
  optionalAuthConfig,
  optionalAuthJsonConfig,
  path,
  withRequestKey,
} from '../../core/service/http.ts'
import type { Page } from '../../core/service/page.ts'
import { logged } from '../../core/service/quiet.ts'
import type { ApplicationStatus, JobApplication, JobPosting, JobPostingFields, NewApplication } from './job.ts'

const TRANSFER_MS = 5 * 60_000

function formOf(application: NewApplication) {
  const { applicantName, email, phone, coverLetter, usCitizen, stateOfResidence, notes, resume } = application
  const form = new FormData()
  const fields = { applicantName, email, phone, coverLetter, usCitizen: String(usCitizen), stateOfResidence, notes }
  for (const [name, value] of Object.entries(fields)) if (value) form.append(name, value)
  form.append('resume', resume)
  return form
}

async function download(id: string) {
  const { data: blob, headers } = await api.request<Blob>({
    ...authJsonConfig(),
    method: 'GET',
    path: path`/api/careers/applications/${id}/resume`,
    responseType: 'blob',
    timeoutMs: TRANSFER_MS,
  })
  return { blob, fileName: fileNameFromDisposition(headers.get('content-disposition')) ?? 'resume' }
}

/** Every call that fails rejects. */
export const useCareersApi = () => ({
  /** Sent again with the same key, because its answer was lost, it counts once. */
  createJobPosting: (posting: JobPostingFields, requestKey: string) =>
    logged(
      api.post<JobPosting>('/api/careers/jobs', posting, withRequestKey(authJsonConfig(), requestKey)),
      'Error creating job posting:',
    ),
  updateJobPosting: (id: string, changes: Partial<JobPostingFields>) =>
    logged(
      api.patch<JobPosting>(path`/api/careers/jobs/${id}`, changes, authJsonConfig()),
      'Error updating job posting:',
    ),
  getManagedJobPostings: (page: number, size: number, status: JobPosting['status'] | '', sort: string) =>
    logged(
      api.get<Page<JobPosting>>('/api/careers/jobs', {
        ...authJsonConfig(),
        query: { page, size, status: status || undefined, sort: sort || undefined },
      }),
      'Error fetching managed job postings:',
    ),
  getPublicJobPostings: (page: number, size: number, sort: string) =>
    logged(
      api.get<Page<JobPosting>>('/api/careers/jobs', {
        ...optionalAuthJsonConfig(),
        query: { page, size, sort: sort || undefined },
      }),
      'Error fetching job postings:',
    ),
  getJobPosting: (id: string) =>
    logged(api.get<JobPosting>(path`/api/careers/jobs/${id}`, optionalAuthJsonConfig()), 'Error fetching job posting:'),
  submitApplication: (jobId: string, application: NewApplication) =>
    logged(
      api.post(path`/api/careers/jobs/${jobId}/applications`, formOf(application), {
        ...withRequestKey(optionalAuthConfig(), application.requestKey),
        timeoutMs: TRANSFER_MS,
      }),
      'Error submitting job application:',
    ),
  getApplications: (page: number, size: number, jobPostingId: string, status: ApplicationStatus | '', sort: string) =>
    logged(
      api.get<Page<JobApplication>>('/api/careers/applications', {
        ...authJsonConfig(),
        query: {
          page,
          size,
          jobPostingId: jobPostingId || undefined,
          status: status || undefined,
          sort: sort || undefined,
        },
      }),
      'Error fetching job applications:',
    ),
  updateApplicationStatus: (id: string, status: ApplicationStatus) =>
    logged(
      api.patch<JobApplication>(path`/api/careers/applications/${id}/status`, { status }, authJsonConfig()),
      'Error updating application status:',
    ),
  downloadResume: (id: string) => logged(download(id), 'Error downloading resume:'),
})
