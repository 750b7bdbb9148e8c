interface NamedClip {
  readonly title?: string | null | undefined
  readonly authorDisplayName?: string | null | undefined
  readonly createdAt: string
}

const MAX_LENGTH = 80
/** With halves of characters. */
const HIDDEN_CHARACTERS = /[\p{Cc}\p{Cs}\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu
/** Windows takes these for devices, whatever follows their first dot. */
const DEVICE_NAME = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?=\.|$)/i

function clean(text: string | null | undefined): string {
  const words = (text ?? '')
    .replace(HIDDEN_CHARACTERS, '')
    .replace(/[/\\:*?"<>|\s]+/g, ' ')
    .trim()
    .slice(0, MAX_LENGTH)
    .replace(/\p{Cs}$/u, '')
    .trim()
    .replace(/^\.+|\.+$/g, '')
    .trim()
  return DEVICE_NAME.test(words) ? `${words}-clip` : words
}

function dayOf(time: string): string {
  const date = new Date(time)
  return (Number.isNaN(date.getTime()) ? new Date() : date).toISOString().slice(0, 10)
}

/** What a published clip is called on disk: by its title, or by who posted it and when. */
export function clipFileName({ title, authorDisplayName, createdAt }: NamedClip, ending = '.mp4'): string {
  const author = clean(authorDisplayName)
  return (clean(title) || [author, dayOf(createdAt)].filter(Boolean).join('-')) + ending
}
