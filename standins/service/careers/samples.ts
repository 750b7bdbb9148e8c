/*
 * Supplies the sample jobs and applications that fill the tables at first, and draws the PDF that
 * stands behind each sample resume. The short lists hold what differs between the samples, and the
 * functions below them derive the rest from the position in the list. Applications refer to jobs
 * by number, so the order of the jobs matters. The PDF is put together by hand, and its index of
 * byte positions has to match the text before it exactly.
 */
import type { JobApplication, JobPosting } from './records.ts'

/**
 * The position gives the id: the first entry becomes "job-1". The last entry is the one that is
 * closed, so adding a job at the end closes that one and opens "job-4", which the tests expect to
 * be closed.
 */
const postings: readonly [title: string, salary: string, postDate: string, does: string, knows: string][] = [
  [
    'Senior Capture Engineer',
    '$150k–$185k',
    '2026-12-18',
    'You own the half minute that players thank us for: the buffer that is always there and never in the way.\n\n- Keep recording under half a core, on laptops too.\n- Find out why one clip in ten thousand is late, and make it none.\n- Pair with support on Fridays. Players tell us things that no log does.',
    '- Video on Windows: encoders, clocks, and what graphics drivers say when they mean something else.\n- TypeScript or the wish to write it.\n- Patience with games that minimise themselves.',
  ],
  [
    'Product Designer',
    '$120k–$150k',
    '2026-12-02',
    'Kestova is a dark room with a screen in it. You decide what else may be in the room.\n\n- Draw, build and test whole features with one engineer.\n- Look after the pixel grid, the three mascots and the word “quiet”.',
    '- A portfolio with something small in it that you are proud of.\n- You prototype in code, or will after a month here.',
  ],
  [
    'Community Manager, Germany',
    'Competitive',
    '2026-11-20',
    'Du bist da, wo gespielt wird: im Discord, auf kleinen Turnieren und unter Clips, die noch niemand gesehen hat.\n\n- Richte jeden Monat ein Turnier aus.\n- Sag uns, was nervt. Deutlich.',
    '- Deutsch wie gesprochen, Englisch wie geschrieben.\n- Du hast schon einmal einen Streit im Chat beendet, ohne jemanden zu sperren.',
  ],
  [
    'Backend Engineer, Feed',
    '$130k–$165k',
    '2026-10-05',
    'Half a million clips a day want to be seen by the right ten people each.\n\n- Build the lists that players open first.\n- Keep them honest: no trick that keeps people scrolling when they would rather play.',
    '- Databases that fit in memory and ones that don’t.\n- You explain a ranking in a sentence.',
  ],
]

const writePosting = (does: string, knows: string) => `## What you do\n\n${does}\n\n## What you bring\n\n${knows}`

export const sampleJobs = (): JobPosting[] =>
  postings.map(([title, salary, postDate, does, knows], index) => ({
    id: `job-${index + 1}`,
    title,
    description: writePosting(does, knows),
    status: index === postings.length - 1 ? 'CLOSED' : 'OPEN',
    salary,
    postDate,
  }))

/**
 * `job` counts from 1 and is put into the job's id, so 3 means "job-3". It has to name an entry of
 * `postings`, or the application has no job title to show.
 */
const applicants: readonly [
  name: string,
  job: number,
  day: string,
  state: string,
  status: JobApplication['status'],
  letter?: string,
][] = [
  ['Jordan Whitlock', 1, '2026-12-30', 'WA', 'NEW', 'I have shipped two encoders.\nOne of them on purpose.'],
  ['Priya Raman', 1, '2026-12-29', 'CA', 'NEW'],
  ['Sam Oduya', 2, '2026-12-27', 'NY', 'REVIEWED', 'My portfolio has one small thing in it. It is a loading bar.'],
  ['Lena Grünwald', 3, '2026-12-12', 'TX', 'ACCEPTED', 'Ich habe den Streit damals mit einem Katzenbild beendet.'],
  ['Mateo Ibarra', 1, '2026-12-21', 'OR', 'REJECTED'],
  ['Grace Liu', 2, '2026-12-08', 'MA', 'NEW', 'I play Longnight to relax, which says everything.'],
  ['Dana Kowalczyk', 4, '2026-10-11', 'IL', 'REVIEWED'],
]

/**
 * Also serves as a marker: `resumeOf` compares a resume's path with it to know that the file has
 * to be made first.
 */
export const SAMPLE_RESUME = 'resumes/sample.pdf'

/**
 * The remainders vary the samples in a fixed way. Indexes 0, 2, 4 and 6 get a phone number, such
 * as "(555) 010-0122" for index 2, and `usCitizen` is false for indexes 1 and 4.
 */
export const sampleApplications = (): JobApplication[] =>
  applicants.map(([applicantName, job, day, stateOfResidence, status, coverLetter = null], index) => ({
    id: `application-${index + 1}`,
    jobId: `job-${job}`,
    applicantName,
    email: `${applicantName.split(' ')[0]?.toLowerCase()}@mail.example`,
    phone: index % 2 === 0 ? `(555) 010-01${index}2` : null,
    coverLetter,
    notes: index === 0 ? 'I can start in March.' : null,
    usCitizen: index % 3 !== 1,
    stateOfResidence,
    status,
    createdAt: `${day}T16:40:00.000Z`,
    resume: { file: SAMPLE_RESUME, name: `${applicantName} – Resume.pdf` },
  }))

/** A PDF with one page that contains this text. */
export function makeResume(text: string): Buffer {
  // Brackets enclose a string in a PDF and a backslash escapes, so these characters are dropped
  // from the text. Otherwise a single bracket could end the string early or leave it open.
  const content = `BT /F1 24 Tf 72 700 Td (${text.replaceAll(/[()\\]/g, '')}) Tj ET`
  // The order is the numbering: "2 0 R" refers to the second entry here, and so on. Moving an
  // entry means changing the references to it.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ]
  let file = '%PDF-1.4\n'
  // Each position is noted before its object is appended. The first is 9, the length of the header
  // line with its line break, and each later one includes the objects before it.
  const places = objects.map((object, index) => {
    const place = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return place
  })
  // The format wants entries of exactly 20 bytes, which is why there is a space before the line
  // break. The first object gives "0000000009 00000 n ".
  const table = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('')
  // One more than the five objects, as the table begins with the free entry for number 0.
  const size = objects.length + 1
  // `file` ends after the last object at this point, so its length is where the word "xref" will
  // begin.
  const end = `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  // Latin-1 writes one byte for each character, so the lengths counted above are also byte
  // positions. In UTF-8 a "ü" takes two bytes and would shift all that follows.
  return Buffer.from(`${file}xref\n0 ${size}\n0000000000 65535 f \n${table}${end}`, 'latin1')
}
