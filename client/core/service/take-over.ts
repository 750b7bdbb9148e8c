const namesOfNew = <Fields extends object>(fields: Fields, known: Fields, current: Fields) =>
  (Object.keys(current) as (keyof Fields)[]).filter(
    (name) => current[name] !== known[name] && current[name] !== fields[name],
  )

/**
 * For forms that several people may have open at once. `known` is the record as the form last read it, `current` as the
 * service has it now. Fields that were not touched here take on what somebody else has saved. Answers whether there was
 * anything new; a value that says the same as the form is not.
 */
export function takeOver<Fields extends object>(fields: Fields, known: Fields, current: Fields): boolean {
  const changed = namesOfNew(fields, known, current)
  for (const name of changed) if (fields[name] === known[name]) fields[name] = current[name]
  return changed.length > 0
}

/** After `takeOver`: what somebody else has saved in fields that were changed here, too. */
export const theirsBeside = <Fields extends object>(fields: Fields, known: Fields, current: Fields) =>
  Object.fromEntries(namesOfNew(fields, known, current).map((name) => [name, current[name]])) as Partial<Fields>
