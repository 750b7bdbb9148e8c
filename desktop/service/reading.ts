import type { z } from 'zod'
import type { Answer } from '../../shared/service/calls.ts'

type NamesIn<Value> = Value extends unknown ? keyof Value : never
type Field<Value, Name> = Value extends unknown ? (Name extends keyof Value ? NonNullable<Value[Name]> : never) : never

/** The paths of fields that a schema reads, but that the service doesn't send, or sends with another type. */
type Misread<Sent, Read, Place> = Read extends readonly (infer Row)[]
  ? Sent extends readonly (infer SentRow)[]
    ? Misread<SentRow, NonNullable<Row>, Place>
    : Place
  : Read extends object
    ? {
        [Name in keyof Read & string]-?: Name extends NamesIn<Sent>
          ? Misread<Field<Sent, Name>, NonNullable<Read[Name]>, Name>
          : Name
      }[keyof Read & string]
    : [Read] extends [Sent]
      ? never
      : [Sent] extends [Read]
        ? never
        : Place

type MisreadAnswer<Name, Schema extends z.ZodType> = [Answer<Name>] extends [never]
  ? 'the answer'
  : Misread<NonNullable<Answer<Name>>, NonNullable<z.input<Schema>>, 'the answer'>

/** Lets the compiler check that a schema reads only what the service's answer is declared to have. */
export type Reading<Name, Schema extends z.ZodType> = [MisreadAnswer<Name, Schema>] extends [never]
  ? Schema
  : { misread: MisreadAnswer<Name, Schema> }
