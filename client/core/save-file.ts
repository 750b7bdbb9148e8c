const READING_MS = 10_000

/** Gives the player a file to keep, as a download with this name. */
export function saveFile(content: Blob, name: string) {
  const url = URL.createObjectURL(content)
  const link = document.createElement('a')
  Object.assign(link, { href: url, download: name })
  link.click()
  setTimeout(() => URL.revokeObjectURL(url), READING_MS) // the download may still be reading it
}
