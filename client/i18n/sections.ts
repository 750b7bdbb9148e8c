export interface Texts {
  [name: string]: string | Texts
}

/** The texts of a file in their place in the whole tree: the file's name is the dotted key under which they stand. */
export function inTree(file: string, texts: Texts): Texts {
  const names = file.slice(file.lastIndexOf('/') + 1, -'.json'.length).split('.')
  return names.reduceRight<Texts>((inner, name) => ({ [name]: inner }), texts)
}
