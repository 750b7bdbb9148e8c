/**
 * The helpers with which the operations between page and host are declared. Each family of operations is declared once;
 * the page's object, the host's handlers and their types all follow from that.
 */

// oxlint-disable-next-line typescript/no-explicit-any -- any call fits here; each member names its own
type AnyCall = (...args: any[]) => unknown

declare const call: unique symbol
declare const payload: unique symbol

/** One request of the page to the host. */
export interface RequestMember<Call extends AnyCall> {
  readonly kind: 'request'
  readonly channel: string
  /** Names the arguments on the wire: they travel as one record instead of a list. */
  readonly fields?: readonly string[]
  /** How many arguments are sent; one when not given. Further arguments of the page are dropped. */
  readonly count?: number
  readonly [call]?: Call
}

/** Something that the host tells the page. */
export interface EventMember<Payload> {
  readonly kind: 'event'
  readonly channel: string
  readonly [payload]?: (value: Payload) => void
}

/**
 * An operation that runs in the page, without the host. The function may use nothing but its arguments, because its
 * source text is sent to the page.
 */
export interface LocalMember<Call extends AnyCall> {
  readonly kind: 'local'
  readonly run: Call
}

// oxlint-disable-next-line typescript/no-explicit-any -- as above
type Member = RequestMember<any> | EventMember<any> | LocalMember<any>
export type Family = Readonly<Record<string, Member>>

/** Two arguments and more travel as a list of that length, or as a record with these field names. */
type OnTheWire<Call extends AnyCall> = number extends Parameters<Call>['length']
  ? string[]
  : Required<Parameters<Call>> extends [] | [unknown]
    ? string[]
    : [count: Required<Parameters<Call>>['length']] | [field: string, ...fields: string[]]

export function request<Call extends AnyCall>(channel: string, ...wire: OnTheWire<Call>): RequestMember<Call> {
  const [first] = wire
  if (typeof first === 'number') return { kind: 'request', channel, count: first }
  return first === undefined ? { kind: 'request', channel } : { kind: 'request', channel, fields: wire as string[] }
}

export const local = <Call extends AnyCall>(run: Call): LocalMember<Call> => ({ kind: 'local', run })

export const event = <Payload = void>(channel: string): EventMember<Payload> => ({ kind: 'event', channel })

/** What the page gets for a family: every request answers a promise, every event returns its unsubscribe operation. */
export type PageApi<F extends Family> = {
  readonly [M in keyof F]: F[M] extends RequestMember<infer Call>
    ? (...args: Parameters<Call>) => Promise<Awaited<ReturnType<Call>>>
    : F[M] extends EventMember<infer Payload>
      ? (listener: (value: Payload) => void) => () => void
      : F[M] extends LocalMember<infer Call>
        ? Call
        : never
}

/** What the host must bring for a family: one handler a request, no more and no fewer. */
export type Handlers<F extends Family> = {
  readonly [M in keyof F as F[M] extends RequestMember<AnyCall> ? M : never]: F[M] extends RequestMember<infer Call>
    ? (...args: Parameters<Call>) => ReturnType<Call> | Promise<Awaited<ReturnType<Call>>>
    : never
}
