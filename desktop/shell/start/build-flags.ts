import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** What this build and this start are for. */
export interface BuildFlags {
  /** Where this build takes its updates from; only a packaged one says so. */
  releaseFeedUrl?: string
  /** Takes its updates from the staging feed. */
  staging: boolean
  /** Driven by tests: closes like any other program. */
  qaMode: boolean
  developerTools: boolean
}

function readReleaseFeed(resourcesFolder: string): URL | undefined {
  try {
    const feed = readFileSync(join(resourcesFolder, 'app-update.yml'), 'utf8')
    return new URL(/^\s*url:\s*(.+?)\s*$/m.exec(feed)?.[1]?.replace(/^['"]|['"]$/g, '') ?? '')
  } catch {
    return undefined // a program that runs from its sources has no such file
  }
}

export function readBuildFlags({
  packaged,
  resourcesFolder,
}: {
  packaged: boolean
  resourcesFolder: string
}): BuildFlags {
  const feed = readReleaseFeed(resourcesFolder)
  const staging = feed?.pathname.split('/').findLast(Boolean) === 'staging'
  const qaMode = process.env['KESTOVA_QA'] === '1'
  const debugging = process.argv.some((argument) => argument.startsWith('--remote-debugging-port'))
  return {
    ...(feed && { releaseFeedUrl: feed.href.replace(/\/+$/, '') }),
    staging,
    qaMode,
    developerTools: !packaged || staging || qaMode || debugging,
  }
}
