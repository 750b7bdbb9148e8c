import { Refusal } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

/** Pictures that players insert into their texts. */
export function descriptionRoutes({ files, uploads }: Service): Route[] {
  return [
    route('POST /api/descriptions/images', { access: 'author', perMinute: 60 }, async ({ player, form }) => {
      const picture = (await form()).get('file')
      if (!(picture instanceof File)) throw new Refusal(400, 'INVALID', 'There is no file')
      if (!picture.type.startsWith('image/')) throw new Refusal(415, 'UNSUPPORTED', 'This takes image/* files')
      return reply(201, files.lastingAddress(await uploads.keep(player, picture)))
    }),
  ]
}
