/**
 * The words in which the bridge's table is written. Each family of operations is declared once; the page's object,
 * the host's handlers and their types are all made from that one declaration.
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
  readonly [call]?: Call
}

/** Something that the host tells the page. */
export interface EventMember<Payload> {
  readonly kind: 'event'
  readonly channel: string
  readonly [payload]?: (value: Payload) => void
}

// oxlint-disable-next-line typescript/no-explicit-any -- as above
export type Member = RequestMember<any> | EventMember<any>
export type Family = Readonly<Record<string, Member>>

export const request = <Call extends AnyCall>(channel: string, ...fields: string[]): RequestMember<Call> =>
  fields.length > 0 ? { kind: 'request', channel, fields } : { kind: 'request', channel }

export const event = <Payload = void>(channel: string): EventMember<Payload> => ({ kind: 'event', channel })

/** What the page gets for a family: every request answers a promise, every event returns its unsubscribe operation. */
export type PageApi<F extends Family> = {
  readonly [M in keyof F]: F[M] extends RequestMember<infer Call>
    ? (...args: Parameters<Call>) => Promise<Awaited<ReturnType<Call>>>
    : F[M] extends EventMember<infer Payload>
      ? (listener: (value: Payload) => void) => () => void
      : never
}

/** What the host must bring for a family: one handler a request, no more and no fewer. */
export type Handlers<F extends Family> = {
  readonly [M in keyof F as F[M] extends RequestMember<AnyCall> ? M : never]: F[M] extends RequestMember<infer Call>
    ? (...args: Parameters<Call>) => ReturnType<Call> | Promise<Awaited<ReturnType<Call>>>
    : never
}
