import { basename, dirname } from 'node:path'
import { systemTextsIn } from '../../texts/system-texts.ts'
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
  places: FileChooserOptions['places']
  /** The window that dialogs open over, usually the main window. Undefined leaves the place to the desktop. */
  parentBounds(): Rectangle | undefined
  onOpened(dialog: OpenDialog, closed: Promise<unknown>): void
}

const inEnglish = () => systemTextsIn('en')

export function createDialogs({ questions, places, parentBounds, onOpened }: DialogsOptions): Dialogs {
  let texts = inEnglish

  function ask<Answer>(options: QuestionOptions<Answer>): Question<Answer> {
    const parent = parentBounds()
    const place = parent && centredIn(parent, options.window)
    return questions.ask({ ...options, window: { ...options.window, ...place } })
  }

  async function choose(options: Omit<FileChooserOptions, 'places' | 'texts'>) {
    const question = ask(fileChooserQuestion({ ...options, places, texts: texts().chooser }))
    const kind = options.kind === 'save' ? 'save' : 'open'
    const answer = (paths: number | readonly string[]) => question.settle(typeof paths === 'number' ? [] : paths)
    onOpened({ kind, title: options.title, answer }, question.answer)
    return question.answer
  }

  return {
    message(box) {
      const question = ask(messageBoxQuestion(box))
      const answer = (button: number | readonly string[]) => question.settle(Number(button))
      onOpened({ kind: 'message', title: box.title, message: box, answer }, question.answer)
      return question.answer
    },
    open: ({ kind, title = texts().chooser[kind], startIn = places.home, ...options }) =>
      choose({ ...options, kind, title, startIn }),
    async save({ suggestedPath, filters }) {
      const startIn = suggestedPath && dirname(suggestedPath) !== '.' ? dirname(suggestedPath) : places.home
      const suggestedName = suggestedPath && basename(suggestedPath)
      const [path] = await choose({ kind: 'save', title: texts().chooser.saveAs, startIn, suggestedName, filters })
      return path
    },
    speak(chosen) {
      texts = chosen
      questions.speak(() => chosen().language)
    },
  }
}
