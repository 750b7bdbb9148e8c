import { reply, route, type Route } from '../http/router.ts'
import { takePicture } from './take-picture.ts'
import type { Service } from '../topics.ts'

/** The folder of pictures that players insert into their texts. Comments may show no other files. */
export const TEXT_PICTURES = 'text-pictures'

export function descriptionRoutes({ files, uploads }: Service): Route[] {
  return [
    route('POST /api/descriptions/images', { access: 'author', perMinute: 60 }, async ({ player, form }) =>
      reply(201, files.lastingAddress(await takePicture(uploads, player, await form(), { folder: TEXT_PICTURES }))),
    ),
  ]
}
