import { sendFile } from '../http/send-file.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

/** The desktop program's new versions, as `scripts/sign-release.mjs` lays them there. */
export function releaseRoutes({ files }: Service): Route[] {
  return [
    route('GET /releases/:file', { access: 'anyone' }, (call) =>
      sendFile(call, files.pathOf(`releases/${call.params.file}`), { 'Cache-Control': 'no-cache' }),
    ),
  ]
}
