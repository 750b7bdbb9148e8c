/*
 * Hands a clip's file to the player and reports how that ended, without throwing when a download
 * or share fails. On a phone the file is downloaded into the cache under a readable name and then
 * shared; the path is remembered across calls so that the next export can clean up.
 */
import { getPhone } from '../../../core/build.ts'
import { failureText } from '../../../core/service/http.ts'
import { isShareCancel } from '../../../domain/share/use-share.ts'

const MAX_NAME_LENGTH = 60

/** The file that was shared last. It is deleted when the next one is shared. */
let lastPath: string | undefined

export function exportFileName(title: string | undefined, address: string): string {
  // Drops the query and fragment first, so 'b.MOV?token=x.y' gives 'mov' and not a piece of the
  // token.
  const [file = ''] = address.split(/[?#]/)
  const extension = /\.([a-z0-9]{2,5})$/i.exec(file)?.[1]?.toLowerCase() ?? 'mp4'
  const name = (title ?? '')
    .normalize('NFKD')
    .replaceAll(/[^\w\s-]/g, '')
    .trim()
    .replaceAll(/[\s_]+/g, '-')
    .slice(0, MAX_NAME_LENGTH)
    .replace(/-+$/, '')
  return `${name || 'kestova-clip'}.${extension}`
}

/** Gives the player a clip's file: on phones through the share sheet, otherwise in a new tab. */
export async function exportClipOnPhone(
  address: string,
  title?: string,
): Promise<'opened' | 'shared' | 'cancelled' | 'failed'> {
  const phone = getPhone()
  if (!phone) {
    window.open(address, '_blank', 'noopener')
    return 'opened'
  }
  const { cache, share } = phone
  if (!cache || !share) return 'failed'
  const previous = lastPath
  // Forgotten before the removal, so that a failed download doesn't leave the path of a deleted
  // file behind.
  lastPath = undefined
  if (previous) await cache.remove(previous).catch(() => {})
  try {
    lastPath = await cache.download(address, exportFileName(title, address))
  } catch (error) {
    console.error('Clip export download failed:', failureText(error))
    return 'failed'
  }
  try {
    const { completed } = await share({ files: [lastPath] })
    return completed ? 'shared' : 'cancelled'
  } catch (error) {
    if (isShareCancel(error)) return 'cancelled'
    console.error('Clip export share failed:', failureText(error))
    return 'failed'
  }
}
