import { sendFile } from '../http/send-file.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

/** New versions of the desktop program, where `scripts/sign-release.mjs` has put them. */
export function releaseRoutes({ files }: Service): Route[] {
  return [
    route('GET /releases/:file', { access: 'anyone' }, (call) =>
      sendFile(call, files.pathOf(`releases/${call.params.file}`), { 'Cache-Control': 'no-cache' }),
    ),
  ]
}
