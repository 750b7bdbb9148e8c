import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** What this build and this start are for. */
export interface BuildFlags {
  /** Takes its updates from the staging feed. */
  staging: boolean
  /** Driven by tests: closes like any other program. */
  qaMode: boolean
  developerTools: boolean
}

function isStaging(resourcesFolder: string) {
  try {
    const feed = readFileSync(join(resourcesFolder, 'app-update.yml'), 'utf8')
    const url = /^\s*url:\s*(.+?)\s*$/m.exec(feed)?.[1]?.replace(/^['"]|['"]$/g, '') ?? ''
    return new URL(url).pathname.split('/').findLast(Boolean) === 'staging'
  } catch {
    return false // only a packaged build has a feed
  }
}

export function readBuildFlags({
  packaged,
  resourcesFolder,
}: {
  packaged: boolean
  resourcesFolder: string
}): BuildFlags {
  const staging = isStaging(resourcesFolder)
  const qaMode = process.env['KESTOVA_QA'] === '1'
  const debugging = process.argv.some((argument) => argument.startsWith('--remote-debugging-port'))
  return { staging, qaMode, developerTools: !packaged || staging || qaMode || debugging }
}
