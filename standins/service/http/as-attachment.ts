/**
 * The Content-Disposition of a file to be saved. Careful with names that come from outside: a header takes plain letters
 * only, the others are written in their codes.
 */
export const asAttachment = (name: string) =>
  `attachment; filename="${name.replaceAll(/[^ \w.-]/g, '_')}"; filename*=UTF-8''${encodeURIComponent(name)}`
