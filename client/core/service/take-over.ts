const namesOfNew = <Fields extends object>(fields: Fields, known: Fields, current: Fields) =>
  (Object.keys(current) as (keyof Fields)[]).filter(
    (name) => current[name] !== known[name] && current[name] !== fields[name],
  )

/**
 * For forms that several people may have open at once: what somebody else has saved since shows where nothing was
 * written here. Answers whether there was anything; what says the same as here, such as a save of one's own whose
 * answer was lost, is nothing new.
 */
export function takeOver<Fields extends object>(fields: Fields, known: Fields, current: Fields): boolean {
  const changed = namesOfNew(fields, known, current)
  for (const name of changed) if (fields[name] === known[name]) fields[name] = current[name]
  return changed.length > 0
}

/** After `takeOver`, what somebody else has saved where something else is written here. */
export const theirsBeside = <Fields extends object>(fields: Fields, known: Fields, current: Fields) =>
  Object.fromEntries(namesOfNew(fields, known, current).map((name) => [name, current[name]])) as Partial<Fields>
