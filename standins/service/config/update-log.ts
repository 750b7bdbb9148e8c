import type { UpdateLog } from '../../../shared/service/management/publishing.ts'
import type { Store } from '../data/store.ts'
import type { Circulars } from '../mail/circulars.ts'
import type { People } from '../people/people.ts'

interface StoredNote extends UpdateLog {
  /** The versions about which a mail was sent. */
  mailed: readonly string[]
}

const sample: StoredNote = {
  version: '3.4.0',
  title: 'Clips find their way home',
  body: [
    'Your clips now keep their game, their moments and their title wherever they go.',
    '',
    '- **Save the last 30 seconds** with F7, even before you know it was worth it.',
    '- **Share with friends**: clips land straight in their library.',
    '- Quieter notifications. You said so. Twice.',
  ].join('\n'),
  active: true,
  mailed: ['3.4.0'],
}

/**
 * The note that players see after an update. There is one mail for each version, however often its note is corrected.
 */
export function createUpdateLog(options: { store: Store; people: People; circulars: Circulars }) {
  const { store, people, circulars } = options
  const notes = store.table<StoredNote>(
    'update-log',
    () => 'current',
    () => [sample],
  )

  function mail({ title, body }: UpdateLog) {
    const letter = { subject: title, text: body, isMarkdown: true, link: { label: 'Open Kestova', path: '/feed' } }
    for (const { userId } of people.cards()) {
      if (circulars.isWanted(userId, 'UPDATE_LOG')) circulars.send(userId, 'UPDATE_LOG', letter)
    }
  }

  return {
    /** The note, even if it isn't published yet. */
    current(): UpdateLog | undefined {
      const [stored] = notes.all()
      if (!stored) return undefined
      const { mailed: _mailed, ...note } = stored
      return note
    },
    save(note: UpdateLog) {
      const { mailed = [] } = notes.all()[0] ?? {}
      const isNews = note.active && !mailed.includes(note.version)
      notes.put({ ...note, mailed: isNews ? [...mailed, note.version] : mailed })
      if (isNews) mail(note)
      return note
    },
  }
}
