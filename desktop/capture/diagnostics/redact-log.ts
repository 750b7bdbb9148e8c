import { hasSecretName, hidesValue, REDACTED } from '../events/redaction.ts'

const BEARER = /\b(Bearer )[\w-]+\.[\w-]+\.[\w-]*/gi
const SIGNED_TOKEN = /\beyJ\w{8,}[\w-]*\.[\w-]{8,}\.[\w-]+/g
/** In a web address, a form, or a link that ends a sign-in. */
const QUERY_SECRET = /((?:[?&#](?:code|state|sig|[\w-]*key)|token|secret|signature|credential|password)=)[^&\s"'<>]+/gi
/** How game events are logged: "match_info/score = 3". */
const EVENT_VALUE = /([\w-]+)\/([\w-]+) = (.+)/g
const PLAIN_VALUE = /^(?:-?\d+(?:\.\d+)?|true|false)$/
/** A name and the opening quote of its text. JSON inside JSON has backslashes before its quotes. */
const JSON_FIELD = /(\\*)"([\w .-]+)\1"\s*:\s*\1"/g
const QUOTE = /(\\*)"/g
const WINDOWS_USER = /([a-z]:(?:\\+|\/)users(?:\\+|\/))[^\\/\r\n"'<>|:*?]+/gi
const OTHER_USER = /(\/(?:users|home)\/)[^\\/\s"'<>|:*?]+/gi

/** Where a text ends that was opened by a quote behind so many backslashes. */
function endOfText(json: string, start: number, depth: number) {
  QUOTE.lastIndex = start
  for (let quote = QUOTE.exec(json); quote; quote = QUOTE.exec(json)) {
    const backslashes = quote[1]?.length ?? 0
    // Any other count means that the quote belongs to the text.
    if (backslashes % (2 * (depth + 1)) === depth) return quote.index + backslashes - depth
  }
  return json.length
}

function redactJson(text: string) {
  let kept = ''
  let end = 0
  for (const field of text.matchAll(JSON_FIELD)) {
    const start = field.index + field[0].length
    if (field.index < end || !hasSecretName(field[2])) continue
    kept += `${text.slice(end, start)}${REDACTED}`
    end = endOfText(text, start, field[1]?.length ?? 0)
  }
  return kept + text.slice(end)
}

/** A line of the log without what is secret or tells who the player is. */
export function redactLog(text: string): string {
  const withoutTokens = text
    .replace(BEARER, `$1${REDACTED}`)
    .replace(SIGNED_TOKEN, REDACTED)
    .replace(QUERY_SECRET, `$1${REDACTED}`)
  const withoutValues = withoutTokens.replace(EVENT_VALUE, (line, scope: string, key: string, value: string) =>
    hidesValue(scope, key) && !PLAIN_VALUE.test(value) ? `${scope}/${key} = ${REDACTED}` : line,
  )
  return redactJson(withoutValues).replace(WINDOWS_USER, '$1<user>').replace(OTHER_USER, '$1<user>')
}
