import { randomUUID } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import { fileResponse } from '../pages/file-response.ts'
import type { PageServer, WindowOptions, Windows } from '../runtime.ts'
import { type AskingPage, assets, htmlOf } from './look.ts'

/** Something that one of the runtime's own small windows shows until it is answered. */
export interface QuestionOptions<Answer> {
  window: Omit<WindowOptions, 'name' | 'path'>
  /** `form` holds what the page's links and fields have sent since. */
  render(form: URLSearchParams): AskingPage | Promise<AskingPage>
  /** Reads the answer from what the page has sent. Undefined keeps the window open. */
  read(form: URLSearchParams): Answer | undefined
  /** The answer of a window that is closed without one. */
  unanswered: Answer
}

export interface Question<Answer> {
  readonly answer: Promise<Answer>
  /** Answers in the user's place and closes the window. */
  settle(answer: Answer): void
}

export interface Questions {
  ask<Answer>(options: QuestionOptions<Answer>): Question<Answer>
  /** Tells screen readers the language of all questions: English until then. */
  speak(language: () => string): void
}

const PREFIX = '/__ask/'
const FONT = '@fontsource-variable/wix-madefor-display/files/wix-madefor-display-latin-wght-normal.woff2'

interface Page {
  answer(form: URLSearchParams): Promise<Response>
}

export function createQuestions(pages: PageServer, windows: Pick<Windows, 'open'>): Questions {
  const open = new Map<string, Page>()
  let language: (() => string) | undefined

  pages.serve(PREFIX, async (request) => {
    const asset = assets[request.path]
    if (asset) return new Response(asset.text, { headers: { 'content-type': asset.type } })
    if (request.path === 'font.woff2') {
      const font = await fileResponse(fileURLToPath(import.meta.resolve(FONT)), request)
      return font ?? new Response(null, { status: 404 })
    }
    return open.get(request.path)?.answer(request.url.searchParams) ?? new Response(null, { status: 404 })
  })

  return {
    ask<Answer>({ window: windowOptions, render, read, unanswered }: QuestionOptions<Answer>) {
      const id = randomUUID()
      let settle = (_answer: Answer) => {}
      const answer = new Promise<Answer>((resolve) => {
        settle = resolve
      })
      open.set(id, {
        async answer(form) {
          const given = read(form)
          if (given === undefined) {
            return new Response(htmlOf(await render(form), language?.() ?? 'en'), {
              headers: { 'content-type': 'text/html; charset=utf-8' },
            })
          }
          settle(given)
          return new Response(null, { status: 204 })
        },
      })
      const window = windows.open({ ...windowOptions, name: `question-${id}`, path: PREFIX + id })
      window.on('closed', () => settle(unanswered))
      window.on('load-failed', () => settle(unanswered))
      void answer.then(() => {
        open.delete(id)
        return window.close()
      })
      return { answer, settle }
    },
    speak: (chosen) => void (language = chosen),
  }
}
