import { escapeMarkup } from '../../../shared/escape-markup.ts'
import type { MessageBox } from '../runtime.ts'
import { widthOf } from './look.ts'
import type { QuestionOptions } from './questions.ts'

const WIDTH = 540
const CHARACTERS_IN_LINE = 74
const CHARACTERS_IN_HEADING = 50

const linesOf = (text: string, length: number) =>
  text.split('\n').reduce((lines, line) => lines + Math.max(1, Math.ceil(widthOf(line) / length)), 0)

function heightOf({ message, detail }: MessageBox) {
  const heading = linesOf(message, CHARACTERS_IN_HEADING) * 24
  const text = detail ? 16 + linesOf(detail, CHARACTERS_IN_LINE) * 20 : 0
  return 24 + heading + text + 28 + 36 + 24
}

/** The next step stands at the right, in the accent colour; the way out at the left, quiet. */
function buttonsOf({ buttons, defaultButton = 0, cancelButton }: MessageBox) {
  const place = (index: number) => (index === defaultButton ? 2 : index === cancelButton ? 0 : 1)
  const order = buttons.map((label, index) => ({ label, index })).toSorted((a, b) => place(a.index) - place(b.index))
  return order.map(({ label, index }) => {
    const looks = index === defaultButton ? 'class="next" autofocus' : index === cancelButton ? 'class="quiet"' : ''
    const cancels = index === cancelButton ? 'data-cancel' : ''
    return `<button name="button" value="${index}" ${looks} ${cancels}>${escapeMarkup(label)}</button>`
  })
}

export function messageBoxQuestion(box: MessageBox): QuestionOptions<number> {
  const page = {
    title: box.title,
    body: `<body><div class="row"><span class="mark ${box.type}"></span><h1>${escapeMarkup(box.message)}</h1></div>
${box.detail ? `<p>${escapeMarkup(box.detail)}</p>` : ''}
<form class="buttons">${buttonsOf(box).join('')}</form>`,
  }
  return {
    window: {
      width: WIDTH,
      height: heightOf(box),
      frameless: true,
      alwaysOnTop: true,
      skipTaskbar: true,
      backgroundColor: '#0a0a0a',
    },
    render: () => page,
    read(form) {
      const button = Number(form.get('button') ?? Number.NaN)
      return box.buttons[button] === undefined ? undefined : button
    },
    unanswered: box.cancelButton ?? box.defaultButton ?? 0,
  }
}
