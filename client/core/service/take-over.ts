/**
 * For forms that several people may have open at once: what somebody else has saved since shows where nothing was
 * written here. Answers whether there was anything.
 */
export function takeOver<Fields extends object>(fields: Fields, known: Fields, current: Fields): boolean {
  const changed = (Object.keys(current) as (keyof Fields)[]).filter((name) => current[name] !== known[name])
  for (const name of changed) if (fields[name] === known[name]) fields[name] = current[name]
  return changed.length > 0
}
