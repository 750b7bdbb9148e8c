/*
 * Connects the HTTP addresses for jobs and applications to the careers service. Zod schemas check
 * what comes in, and the views of the service shape what goes out. Lists are sorted before a page
 * is cut from them. Jobs arrive as JSON and applications as a form with a file, so the route for
 * applications reads and checks its own body. Both ways of creating something carry a request key,
 * so that a repeated request doesn't store a second record.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { asAttachment } from '../http/as-attachment.ts'
import { createOnce } from '../http/once.ts'
import { pageOf, sorted } from '../http/paging.ts'
import { Refusal } from '../http/refusal.ts'
import { checkBody, reply, route, type Handled, type Route } from '../http/router.ts'
import { sendFile } from '../http/send-file.ts'
import type { Service } from '../topics.ts'
import { APPLICATION_STATUSES } from './records.ts'

/**
 * Serves both creating and changing a job: the PATCH route uses its partial form, where fields may
 * be missing but those present meet the same limits. When a job is created, `salary` has to be
 * sent, if only as null.
 */
const posting = z.object({
  title: z.string().trim().min(1).max(200),
  description: z.string().min(1).max(50_000),
  status: z.enum(['OPEN', 'CLOSED']),
  salary: z.string().trim().max(120).nullable(),
  postDate: z.iso.date(),
})

/**
 * An optional text. A missing field becomes null, and the length is measured after trimming.
 */
const text = (most: number) => z.string().trim().max(most).nullable().default(null)
/**
 * Form fields arrive as text, so `usCitizen` is compared with "true". Turning the text into a
 * boolean directly would make "false" true, as it isn't empty.
 */
const application = z.object({
  applicantName: z.string().trim().min(1).max(150),
  email: z.email({ pattern: z.regexes.unicodeEmail }).max(255),
  phone: text(50),
  coverLetter: text(10_000),
  notes: text(10_000),
  usCitizen: z.enum(['true', 'false']).transform((answer) => answer === 'true'),
  stateOfResidence: z.string().regex(/^[A-Z]{2}$/),
})

export function careerRoutes({ careers }: Service): Route[] {
  // Made once for all calls, outside the handler, and given the lookup that finds a job by the key
  // it was posted with.
  const postedOnce = createOnce(careers.postedBy)

  return [
    route('GET /api/careers/jobs', { access: 'visitor' }, ({ player, query }) =>
      pageOf(sorted(careers.listFor(player, query.get('status')), query), query, careers.jobView),
    ),
    route('GET /api/careers/jobs/:id', { access: 'visitor' }, ({ player, params }) =>
      careers.jobView(careers.findFor(player, params.id)),
    ),
    route('POST /api/careers/jobs', { access: 'admin', body: posting }, async (call) =>
      reply(
        201,
        careers.jobView(await postedOnce(call, async (requestKey) => careers.post({ ...call.body, requestKey }))),
      ),
    ),
    route('PATCH /api/careers/jobs/:id', { access: 'admin', body: posting.partial() }, ({ params, body }) =>
      careers.jobView(careers.change(params.id, defined(body))),
    ),

    route('POST /api/careers/jobs/:id/applications', { access: 'visitor', perMinute: 10 }, async (call) => {
      const form = await call.form()
      const resume = form.get('resume')
      // `get` returns null for a missing field and a string for a plain text one. Both are refused
      // here, before the service reads a name or size from it.
      if (!(resume instanceof File)) throw new Refusal(400, 'INVALID', 'There is no resume')
      // The file is taken out because the schema describes the text fields alone. If a field is
      // sent twice, the last value counts.
      const fields = checkBody(application, Object.fromEntries([...form].filter(([name]) => name !== 'resume')))
      // Without the header each request gets a key of its own, so two of them are stored as two
      // applications.
      const key = call.request.headers['idempotency-key']?.toString() ?? randomUUID()
      return reply(201, careers.view(await careers.apply(call.player, call.params.id, fields, resume, key)))
    }),
    route('GET /api/careers/applications', { access: 'admin' }, ({ query }) =>
      pageOf(sorted(careers.applications(query.get('jobPostingId'), query.get('status')), query), query, careers.view),
    ),
    route(
      'PATCH /api/careers/applications/:id/status',
      { access: 'admin', body: z.object({ status: z.enum(APPLICATION_STATUSES) }) },
      ({ params, body }) => careers.view(careers.decide(params.id, body.status)),
    ),
    route('GET /api/careers/applications/:id/resume', { access: 'admin' }, async (call): Promise<Handled> => {
      const { path, name } = await careers.resumeOf(call.params.id)
      // A resume is personal, so `no-store` tells browsers and proxies not to keep a copy.
      return sendFile(call, path, { 'Content-Disposition': asAttachment(name), 'Cache-Control': 'no-store' })
    }),
  ]
}
