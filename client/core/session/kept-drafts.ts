import { forgetStored, readStoredJson, storedKeys, writeStored } from '../stored-values.ts'

/** How long an unfinished text is kept. */
const KEPT_MS = 24 * 60 * 60_000
const START = 'kestova.begun/'

/** Each player has their own drafts, and each draft its own place, so that nobody overwrites or deletes another one. */
export interface DraftPlace {
  /** Empty for a guest. */
  readonly userId: string
  /** What is being written, such as "playlist". */
  readonly thing: string
  readonly id: string
}

interface Stored {
  /** In epoch milliseconds. */
  readonly keptAt: number
  /** Missing once the player has given the draft up. */
  readonly content?: object
}

const keyOf = ({ userId, thing, id }: DraftPlace) => START + [userId, thing, id].map(encodeURIComponent).join('/')

function placeOf(key: string): DraftPlace {
  const [userId = '', thing = '', id = ''] = key.slice(START.length).split('/').map(decodeURIComponent)
  return { userId, thing, id }
}

/** The next guest on this machine must not find what somebody has written about themselves. */
const areaOf = ({ userId }: Pick<DraftPlace, 'userId'>) => (userId ? 'localStorage' : 'sessionStorage')

/** Neither too old nor given up. */
const isFresh = (stored: Stored): stored is Required<Stored> =>
  stored.content !== undefined && Date.now() - stored.keptAt < KEPT_MS

/** Forgets it instead if it isn't fresh any more. */
function readFresh(place: DraftPlace): Required<Stored> | undefined {
  const stored = readStoredJson(keyOf(place), areaOf(place)) as Stored | undefined
  if (!stored || isFresh(stored)) return stored
  forgetDraft(place)
  return undefined
}

export const readDraft = <Content extends object>(place: DraftPlace) => readFresh(place)?.content as Content | undefined

/** Without content, the draft is given up: another tab that still shows it keeps it for itself. */
export const writeDraft = (place: DraftPlace, content?: object) =>
  writeStored(keyOf(place), JSON.stringify({ keptAt: Date.now(), content }), areaOf(place))

/** For a draft that was posted. */
export const forgetDraft = (place: DraftPlace) => forgetStored(keyOf(place), areaOf(place))

/** What the player left there last, within a day. */
export function newestDraft<Content extends object>({ userId, thing }: Omit<DraftPlace, 'id'>) {
  const drafts = storedKeys(keyOf({ userId, thing, id: '' }), areaOf({ userId })).flatMap((key) => {
    const place = placeOf(key)
    const stored = readFresh(place)
    return stored ? [{ place, keptAt: stored.keptAt, content: stored.content as Content }] : []
  })
  return drafts.toSorted((one, other) => other.keptAt - one.keptAt)[0]
}

/** What a guest has begun in this tab belongs to the player who signs in. */
export function takeOverFromGuest(userId: string) {
  for (const key of storedKeys(START, 'sessionStorage')) {
    const place = placeOf(key)
    const left = readDraft(place)
    if (left) writeDraft({ ...place, userId }, left)
    forgetDraft(place)
  }
}

/** What another tab of the browser has just done to a draft. */
export function draftChange({ key, oldValue, newValue }: StorageEvent) {
  if (!key?.startsWith(START)) return undefined
  const isPosted = newValue === null
  // That tab has only tidied up. Whoever still has the draft on the screen goes on with it.
  if (isPosted && oldValue && !isFresh(JSON.parse(oldValue) as Stored)) return undefined
  const { content } = JSON.parse(newValue ?? '{}') as Partial<Stored>
  return { place: placeOf(key), content, isPosted }
}

const OLDER_START = 'kestova.begun.'
/** Of these, one entry held all drafts by their ids. */
const KEPT_TOGETHER = new Set(['comment drafts', 'posts', 'game claims'])

/** Earlier versions had one place for each thing, whoever wrote it. */
function moveOlder(key: string) {
  const { userId, keptAt, content } = (readStoredJson(key) ?? {}) as Partial<Stored & DraftPlace>
  forgetStored(key)
  if (!userId || !content) return
  const name = key.slice(OLDER_START.length)
  const { packId, name: title } = content as { packId?: string; name?: string }
  const thing = name === 'template' ? `template ${packId === 'new' ? title : packId}` : name
  const drafts = KEPT_TOGETHER.has(name) ? content : { [crypto.randomUUID()]: content }
  for (const [id, each] of Object.entries(drafts))
    writeStored(keyOf({ userId, thing, id }), JSON.stringify({ keptAt, content: each }))
}

storedKeys(OLDER_START).forEach(moveOlder)
for (const key of storedKeys(START)) {
  const place = placeOf(key)
  if (place.userId) readFresh(place)
  else forgetStored(key) // earlier versions kept drafts of guests there, too
}
