import { basename, dirname } from 'node:path'
import type { Dialogs, MessageBox, Rectangle } from '../runtime.ts'
import { centredIn } from '../windows/places.ts'
import { fileChooserQuestion, type FileChooserOptions } from './file-chooser.ts'
import { messageBoxQuestion } from './message-box.ts'
import { type Question, type QuestionOptions, type Questions } from './questions.ts'

/** What a test sees of an open dialog, and how it answers in the user's place. */
export interface OpenDialog {
  readonly kind: 'message' | 'open' | 'save'
  readonly title: string
  readonly message?: MessageBox
  /** The index of a button, or the chosen paths. */
  answer(answer: number | readonly string[]): void
}

export interface DialogsOptions {
  questions: Questions
  places: Readonly<Record<string, string>>
  /** Where a dialog opens, usually the main window; undefined leaves it to the desktop. */
  parentBounds(): Rectangle | undefined
  onOpened(dialog: OpenDialog, closed: Promise<unknown>): void
}

export function createDialogs({ questions, places, parentBounds, onOpened }: DialogsOptions): Dialogs {
  function ask<Answer>(options: QuestionOptions<Answer>): Question<Answer> {
    const parent = parentBounds()
    const place = parent && centredIn(parent, options.window)
    return questions.ask({ ...options, window: { ...options.window, ...place } })
  }

  async function choose(options: Omit<FileChooserOptions, 'places'>) {
    const question = ask(fileChooserQuestion({ ...options, places }))
    const kind = options.kind === 'save' ? 'save' : 'open'
    const answer = (paths: number | readonly string[]) => question.settle(typeof paths === 'number' ? [] : paths)
    onOpened({ kind, title: options.title, answer }, question.answer)
    return question.answer
  }

  const home = places['Home'] ?? '/'
  const titles = { file: 'Choose a file', files: 'Choose files', folder: 'Choose a folder' }

  return {
    message(box) {
      const question = ask(messageBoxQuestion(box))
      const answer = (button: number | readonly string[]) => question.settle(Number(button))
      onOpened({ kind: 'message', title: box.title, message: box, answer }, question.answer)
      return question.answer
    },
    open: ({ kind, title = titles[kind], startIn = home, ...options }) => choose({ ...options, kind, title, startIn }),
    async save({ suggestedPath, filters }) {
      const startIn = suggestedPath && dirname(suggestedPath) !== '.' ? dirname(suggestedPath) : home
      const suggestedName = suggestedPath && basename(suggestedPath)
      const [path] = await choose({ kind: 'save', title: 'Save as', startIn, suggestedName, filters })
      return path
    },
  }
}
