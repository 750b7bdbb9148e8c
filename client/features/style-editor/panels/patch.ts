/** New values for some fields of a part of the template. Undefined removes the field. */
export type Patch<Part> = { readonly [Field in keyof Part]?: Part[Field] | undefined }
