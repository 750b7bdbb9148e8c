import { join } from 'node:path'
import { startTwitch } from '../twitch/twitch.ts'
import { startService, type ServiceOptions } from './service.ts'
import { DEFAULT_PORT, TWITCH_PORT } from './settings.ts'

const { env } = process

// The program that reads the log may end before the service. Writing to it must not crash the service then.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

const options: ServiceOptions = {
  port: Number(env['KESTOVA_SERVICE_PORT'] ?? DEFAULT_PORT),
  controls: env['KESTOVA_QA'] === '1',
  ...(env['KESTOVA_SERVICE_HOST'] && { host: env['KESTOVA_SERVICE_HOST'] }),
  ...(env['KESTOVA_SERVICE_DATA'] && { dataFolder: env['KESTOVA_SERVICE_DATA'] }),
  ...(env['KESTOVA_SERVICE_TOKEN_SECONDS'] && { tokenSeconds: Number(env['KESTOVA_SERVICE_TOKEN_SECONDS']) }),
  siteOrigins: [env['KESTOVA_SERVICE_ORIGINS'], env['KESTOVA_DEV_SERVER']].flatMap((origins) =>
    origins ? origins.split(',') : [],
  ),
}

const service = await startService(options).catch((error) => {
  console.error(`The Kestova service cannot start: ${error.message}`)
  process.exit(1)
})
// Has the past streams of players who link their Twitch account. This call returns once its certificate exists.
const twitch = startTwitch({ folder: join(import.meta.dirname, '..', '..', '.cache', 'twitch'), port: TWITCH_PORT })
twitch.catch((error) => console.warn(`[service] no streams will come from Twitch: ${error.message}`))
console.log(`Kestova service at ${service.url}`)

const close = () => void service.close().then(() => process.exit(0))
// 'disconnect' means that the parent process has ended, or asks this one to end. That may have happened before this
// line.
for (const end of ['SIGINT', 'SIGTERM', 'disconnect'] as const) process.once(end, close)
if (process.connected === false) close()
