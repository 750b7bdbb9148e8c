/** Fields of a part of the template and their new values; nothing in place of one takes the field out. */
export type Patch<Part> = { readonly [Field in keyof Part]?: Part[Field] | undefined }
