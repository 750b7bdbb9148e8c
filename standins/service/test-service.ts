import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import { type RunningService, type ServiceOptions, startService } from './service.ts'
import { callAs, signInAs, type Session } from './sign-in-as.ts'

/** Runs a service for one file of tests, and deletes its folder afterwards. */
export function runTestService(options: ServiceOptions = {}) {
  let service: RunningService
  const dataFolder = mkdtempSync(join(tmpdir(), 'kestova-service-'))
  beforeAll(async () => {
    service = await startService({ port: 0, dataFolder, films: false, controls: true, ...options })
  })
  afterAll(async () => {
    await service.close()
    rmSync(dataFolder, { recursive: true })
  })

  const call = (route: string, player?: Session, body?: unknown) => callAs(service.url, route, player, body)
  return {
    dataFolder,
    get url() {
      return service.url
    },
    /** Signs a sample player in, such as `mirelle`. */
    as: (name: string) => signInAs(service.url, `email|player-${name}`),
    call,
    statusOf: async (...request: Parameters<typeof call>) => (await call(...request)).status,
    /** The route's answer. Throws if the route refuses. */
    async ask<Answer>(route: string, player?: Session, body?: unknown): Promise<Answer> {
      const response = await call(route, player, body)
      const text = await response.text()
      if (!response.ok) throw new Error(`${route} answered ${response.status}: ${text}`)
      return (text ? JSON.parse(text) : undefined) as Answer
    },
  }
}
