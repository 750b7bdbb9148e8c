/**
 * The Content-Disposition header of a file to be saved. Headers take plain letters only, so all others are sent in
 * their encoded form.
 */
export const asAttachment = (name: string) =>
  `attachment; filename="${name.replaceAll(/[^ \w.-]/g, '_')}"; filename*=UTF-8''${encodeURIComponent(name)}`
