import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

const INSTALLED = /^(.*[\\/]steamapps)[\\/]common[\\/]([^\\/]+)[\\/]/i
const MANIFEST = /^appmanifest_\d+\.acf$/i

/** The Steam library that a program was installed by, and its folder there. */
export function steamInstallOf(path: string): { library: string; folder: string } | undefined {
  const [, library, folder] = INSTALLED.exec(path) ?? []
  return library && folder ? { library, folder } : undefined
}

/** One value of a Steam manifest, which is a list of quoted keys and values. */
function manifestValue(text: string, key: string): string | undefined {
  for (const [, name, value] of text.matchAll(/"([^"]*)"\s+"([^"]*)"/g))
    if (name?.toLowerCase() === key.toLowerCase()) return value
  return undefined
}

/** The number under which Steam sells the game that a program belongs to. */
export async function steamAppIdFor(path: string): Promise<string | undefined> {
  const install = steamInstallOf(path)
  if (!install) return undefined
  const files = await readdir(install.library).catch(() => [])
  for (const file of files.filter((name) => MANIFEST.test(name))) {
    const manifest = await readFile(join(install.library, file), 'utf8').catch(() => '')
    if (manifestValue(manifest, 'installdir')?.toLowerCase() !== install.folder.toLowerCase()) continue
    const appId = manifestValue(manifest, 'appid')
    return appId && /^\d+$/.test(appId) ? appId : undefined
  }
  return undefined
}
