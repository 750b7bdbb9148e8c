/*
 * Keeps jobs and job applications in two tables of the store, and resumes as files next to them.
 * What a viewer may see of a job is decided in `maySee`, which both the list and the lookup of a
 * single job go through. An application passes its checks, then its file is saved, then its record
 * is written. The routes use the two view functions to leave out what callers shouldn't get, such
 * as request keys.
 */
import { randomUUID } from 'node:crypto'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import type { Store } from '../data/store.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { Viewer } from '../people/records.ts'
import { isStaff } from '../people/staff.ts'
import type { JobApplication, JobPosting } from './records.ts'
import { makeResume, SAMPLE_RESUME, sampleApplications, sampleJobs } from './samples.ts'

type NewApplication = Omit<JobApplication, 'id' | 'jobId' | 'status' | 'createdAt' | 'resume' | 'requestKey'>

const MOST_BYTES = 5 * 1024 * 1024
/**
 * Tied to the end of the name, so "resume.pdf.exe" doesn't match, while "resume.PDF" does because
 * case is ignored.
 */
const ENDING = /\.(pdf|docx?)$/i

const maySee = (viewer: Viewer, { status }: JobPosting) => status === 'OPEN' || isStaff('admin', viewer)

/** Jobs and applications. Only admins see applications, and jobs that aren't open. */
export function createCareers({ store, files, now }: { store: Store; files: Files; now: () => number }) {
  const jobs = store.table<JobPosting>('jobs', ({ id }) => id, sampleJobs)
  const applications = store.table<JobApplication>('job-applications', ({ id }) => id, sampleApplications)
  const applying = createSharedTasks<JobApplication>()

  // A job that is hidden from the viewer gives the same 404 as one that doesn't exist, so the
  // answer doesn't reveal closed jobs.
  function findFor(viewer: Viewer, id: string) {
    const job = jobs.get(id)
    if (!job || !maySee(viewer, job)) throw notFound('job')
    return job
  }

  function findApplication(id: string) {
    const application = applications.get(id)
    if (!application) throw notFound('application')
    return application
  }

  async function keepApplication(
    viewer: Viewer,
    jobId: string,
    fields: NewApplication & Pick<JobApplication, 'requestKey'>,
    resume: File,
  ) {
    const { status } = findFor(viewer, jobId)
    // Only an admin gets this far with a closed job, since `findFor` has already thrown for
    // others.
    if (status !== 'OPEN') throw new Refusal(409, 'CLOSED', 'This job takes no applications')
    const [ending] = ENDING.exec(resume.name) ?? []
    if (!ending) throw new Refusal(415, 'UNSUPPORTED', 'A resume is a PDF, DOC or DOCX file')
    if (resume.size > MOST_BYTES) throw new Refusal(413, 'TOO_LARGE', 'A resume has 5 MB at most')
    const id = randomUUID()
    // The path is built from the new id and the ending in lower case, so two resumes with the same
    // name don't collide. The applicant's own file name is kept in the record for the download.
    const file = `resumes/${id}${ending.toLowerCase()}`
    // Saved before the record is written: if this fails, no application points to a file that
    // isn't there.
    await files.save(file, await resume.bytes())
    const createdAt = new Date(now()).toISOString()
    return applications.put({ ...fields, id, jobId, status: 'NEW', createdAt, resume: { file, name: resume.name } })
  }

  return {
    // Without a status, all jobs that the viewer may see are listed. Others than admins who ask
    // for CLOSED get an empty list, not an error.
    listFor: (viewer: Viewer, status: string | null) =>
      jobs.filter((job) => maySee(viewer, job) && (!status || job.status === status)),
    findFor,
    postedBy: (requestKey: string) => jobs.find((job) => job.requestKey === requestKey),
    post: (job: Omit<JobPosting, 'id'>) => jobs.put({ ...job, id: randomUUID() }),
    change(id: string, fields: Partial<JobPosting>) {
      const job = jobs.change(id, fields)
      if (!job) throw notFound('job')
      return job
    },

    /** An application that is sent again, because its answer was lost or is late, is stored once. */
    async apply(viewer: Viewer, jobId: string, fields: NewApplication, resume: File, requestKey: string) {
      // Finds an application that is already stored. One that is still being saved isn't in the
      // table yet, so `applying` lets requests with the same key wait for the same work.
      const known = applications.find((each) => each.requestKey === requestKey)
      return (
        known ?? applying.share(requestKey, () => keepApplication(viewer, jobId, { ...fields, requestKey }, resume))
      )
    },
    applications: (jobId: string | null, status: string | null) =>
      applications.filter((each) => (!jobId || each.jobId === jobId) && (!status || each.status === status)),
    // Looking the application up first turns an unknown id into a 404 and carries its other fields
    // over into the new record.
    decide: (id: string, status: JobApplication['status']) => applications.put({ ...findApplication(id), status }),
    async resumeOf(id: string) {
      const { resume, applicantName } = findApplication(id)
      // The sample applications share one path, so the PDF is written at each download, with the
      // name of the applicant who was asked for.
      if (resume.file === SAMPLE_RESUME) await files.save(SAMPLE_RESUME, makeResume(applicantName))
      return { path: files.pathOf(resume.file), name: resume.name }
    },
    jobView: ({ requestKey: _key, ...job }: JobPosting) => job,
    // The job's id is swapped for its title, which is looked up at each call and so follows later
    // changes to the job.
    view: ({ resume: _resume, requestKey: _key, jobId, ...application }: JobApplication) => ({
      ...application,
      jobTitle: jobs.get(jobId)?.title ?? '',
    }),
  }
}
