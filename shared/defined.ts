type Defined<T> = {
  [K in keyof T as undefined extends T[K] ? never : K]: T[K]
} & {
  [K in keyof T as undefined extends T[K] ? K : never]?: Exclude<T[K], undefined>
}

/** The record without its undefined fields, so that these aren't stored or sent. */
export const defined = <T extends object>(record: T): Defined<T> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Defined<T>

/** New values for some fields of a record; undefined takes a field out. */
export type Patch<T> = { readonly [K in keyof T]?: T[K] | undefined }

export const patched = <T extends object>(record: T, patch: Patch<T>): T => defined({ ...record, ...patch }) as T
