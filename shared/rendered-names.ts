/** Rendered versions of a clip are told by the end of their file's name. */
export const RENDERED_NAME = /(-styled-uncaptioned|-styled|-captioned)(\.[^./\\]+)$/i

export type RenderedSuffix = '-styled' | '-styled-uncaptioned' | '-captioned'

export const renderedSuffixOf = (fileName: string): RenderedSuffix | undefined =>
  RENDERED_NAME.exec(fileName)?.[1]?.toLowerCase() as RenderedSuffix | undefined
