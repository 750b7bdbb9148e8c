import { dirname, join } from 'node:path'
import { ownVersion } from '../../shared/version.ts'
import { hasDesktopCapture } from '../platform/desktop-capture-by-system.ts'
import { buildFolder } from '../processes/build-folder.ts'
import { createDesktopRuntime } from '../runtime/desktop-runtime.ts'
import { readBuildFlags } from '../shell/start/build-flags.ts'
import { allowedOriginsOf, readConfiguration } from '../shell/start/configuration.ts'
import { reportEnd } from './log.ts'

/**
 * Starts the browser, and ends this process if Kestova runs already. The browser takes longer to start than everything
 * else, so `main.ts` imports this module first: all others load while the browser starts.
 */

const applicationFolder = join(import.meta.dirname, '..')
const packaged = !process.argv[1]?.endsWith('.ts')
/** Holds the program's sources. */
export const project = join(applicationFolder, '..')
/** Starts Kestova with all that it needs; this process alone would have no local service. */
export const startCommand = [process.execPath, join(project, 'scripts', 'start.mjs')]

export const configuration = readConfiguration(process.env)
export const flags = readBuildFlags({ packaged, resourcesFolder: project })
export const build = { isStagingBuild: flags.staging, isOverwolfRuntime: false }
const devServer = process.env['KESTOVA_DEV_SERVER']
export const runtime = await createDesktopRuntime({
  version: ownVersion,
  packaged,
  applicationFolder,
  client: devServer ? { devServer } : { folder: join(buildFolder, 'client') },
  allowedOrigins: allowedOriginsOf(configuration),
  build,
  hasDesktopCapture,
  developerTools: flags.developerTools,
  startCommand,
})

const isOnly = await runtime.instance.claim().catch(async (error: unknown) => {
  await reportEnd('Kestova cannot start', error)
  process.exit(1)
})
if (!isOnly) {
  // The running instance has taken over the link that this start was given. Its files must not be touched from here.
  const other = runtime.instance.runningFrom()
  const from = other && other !== applicationFolder ? `, from ${dirname(other)},` : ''
  console.log(`Kestova was running already${from} and has been asked to show its window.`)
  if (from) console.log('Quit that one first to start this one.')
  process.exit(0)
}
