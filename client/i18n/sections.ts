export interface Texts {
  [name: string]: string | Texts
}

/** Builds one tree of section files, whose names are the dotted keys under which their texts stand. */
export function mergeSections(files: Record<string, unknown>): Texts {
  const tree: Texts = {}
  for (const [file, texts] of Object.entries(files)) {
    const names = file.slice(file.lastIndexOf('/') + 1, -'.json'.length).split('.')
    const last = names.pop() ?? ''
    let node = tree
    for (const name of names) node = (node[name] ??= {}) as Texts
    node[last] = texts as Texts
  }
  return tree
}
