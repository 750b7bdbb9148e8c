import { escapeMarkup } from '../../../shared/escape-markup.ts'
import { findProgram } from '../../processes/find-program.ts'
import type { Display, Notices, Rectangle } from '../runtime.ts'
import { runProgram } from '../system/run-program.ts'
import { mainScreen } from '../windows/places.ts'
import { widthOf } from './look.ts'
import type { QuestionOptions, Questions } from './questions.ts'

type Notice = Parameters<Notices['show']>[0]

/** What a test sees of a notice, and how it clicks on it. */
export interface ShownNotice {
  readonly title: string
  readonly body: string
  click(): void
}

export interface NoticesOptions {
  questions: Questions
  displays(): Promise<readonly Display[]>
  iconPath: string
  /** Notices of our own even where the desktop has a place for them. */
  ownOnly: boolean
  onShown(notice: ShownNotice): void
}

/** A notice in a window of our own. */
interface OwnNotice extends Pick<Notice, 'title' | 'body'> {
  /** Its place on the screen, counted from the lower edge, with the gap below it. */
  readonly bottom: number
  readonly top: number
  /** Another notice that says the same takes its place. */
  renew(notice: Notice): void
}

const WIDTH = 360
const MARGIN = 16
const SHOWN_MS = 6000
/** How long a notice may wait for its click, and within which time a desktop without notices fails. */
const SYSTEM_NOTICE_MS = 60_000
const FAILS_WITHIN_MS = 1000

const STYLE = /* css */ `
body { padding: 0; }
form { flex: 1; display: flex; }
button { flex: 1; display: flex; flex-direction: column; justify-content: center; gap: 4px; height: auto; padding: 12px 16px; border-left: 3px solid var(--accent); border-radius: 0; background: none; font-weight: inherit; text-align: start; white-space: normal; }
button:hover { background: var(--inner); }
b { font-size: 15px; line-height: 20px; font-weight: 650; }
span { color: var(--muted); white-space: pre-line; overflow-wrap: anywhere; }
`

const heightOf = (body: string) => 52 + Math.ceil(widthOf(body) / 50) * 20

function noticeQuestion({ title, body }: Notice, place: Partial<Rectangle>): QuestionOptions<boolean> {
  const page = {
    title,
    // A button, because the browser writes a link's address over so small a window.
    body: `<body><form><button name="clicked" value="1"><b>${escapeMarkup(title)}</b><span>${escapeMarkup(body)}</span></button></form>`,
    style: STYLE,
  }
  return {
    window: {
      width: WIDTH,
      height: heightOf(body),
      ...place,
      frameless: true,
      alwaysOnTop: true,
      skipTaskbar: true,
      focusable: false,
      backgroundColor: '#0a0a0a',
    },
    render: () => page,
    read: (form) => (form.has('clicked') ? true : undefined),
    unanswered: false,
  }
}

/** The desktop's own notices where it has them, else small windows that stack up in the screen's lower right corner. */
export function createNotices({ questions, displays, iconPath, ownOnly, onShown }: NoticesOptions): Notices {
  const notifySend = !ownOnly && process.env['DBUS_SESSION_BUS_ADDRESS'] && findProgram('notify-send')
  const shown: OwnNotice[] = []

  async function showWithSystem(program: string, { title, body, onClick }: Notice) {
    const options = [
      '--app-name=Kestova',
      `--icon=${iconPath}`,
      ...(onClick ? ['--action=default=Open', '--wait'] : []),
    ]
    const startedAt = Date.now()
    const { ok, output } = await runProgram(program, [...options, '--', title, body], { timeoutMs: SYSTEM_NOTICE_MS })
    if (output.trim() === 'default') onClick?.()
    return ok || Date.now() - startedAt > FAILS_WITHIN_MS
  }

  async function showOwn(notice: Notice) {
    const area = mainScreen(await displays())?.workArea
    const { title, body } = notice
    const same = shown.find((own) => own.title === title && own.body === body)
    if (same) return same.renew(notice)

    const height = MARGIN + heightOf(body)
    const isFree = (from: number) => shown.every((own) => own.top <= from || own.bottom >= from + height)
    const bottom = [0, ...shown.map((own) => own.top).toSorted((a, b) => a - b)].find(isFree) ?? 0
    const top = bottom + height
    const corner = area && { x: area.x + area.width - WIDTH - MARGIN, y: area.y + area.height - top }
    const question = questions.ask(noticeQuestion(notice, corner ?? {}))
    const timer = setTimeout(() => question.settle(false), SHOWN_MS)
    let newest = notice
    const own: OwnNotice = {
      title,
      body,
      bottom,
      top,
      renew(next) {
        newest = next
        timer.refresh()
        onShown({ title, body, click: () => question.settle(true) })
      },
    }
    shown.push(own)
    own.renew(notice)
    const isClicked = await question.answer
    clearTimeout(timer)
    shown.splice(shown.indexOf(own), 1)
    if (isClicked) newest.onClick?.()
  }

  return {
    show(notice) {
      const showing = notifySend
        ? showWithSystem(notifySend, notice).then((ok) => (ok ? undefined : showOwn(notice)))
        : showOwn(notice)
      showing.catch((error: unknown) => console.warn('[runtime] could not show a notice', error))
    },
  }
}
