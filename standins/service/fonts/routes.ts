/*
 * Lets players list, upload, download and delete their own fonts. An upload passes a series of
 * checks, its bytes are saved under a random name, and then a record that points at the file is
 * added. Download and deletion look up the record by player and font id, and take the path from
 * it.
 */
import { createHash, randomUUID } from 'node:crypto'
import { Refusal } from '../http/refusal.ts'
import { sendFile } from '../http/send-file.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { familyNameOf } from './font-name.ts'

const MAX_FONTS = 20
/**
 * A file of exactly 10 MiB (10,485,760 bytes) is still accepted.
 */
const MAX_FONT_BYTES = 10 * 1024 * 1024

export function fontRoutes({ fonts, files, now }: Service): Route[] {
  return [
    route('GET /api/fonts', { access: 'player' }, ({ player }) =>
      fonts.ownedBy(player.userId).map(({ file, ownerId, ...font }) => font),
    ),
    route('POST /api/fonts', { access: 'player', perMinute: 20 }, async ({ player, form }) => {
      const body = await form()
      const upload = body.get('file')
      if (!(upload instanceof File)) throw new Refusal(400, 'EMPTY', 'There is no file')
      // The match keeps its dot and is lowercased, so "Title.OTF" gives ".otf". This is the only
      // part of the player's file name that gets into the storage path.
      const extension = /\.(ttf|otf)$/i.exec(upload.name)?.[0].toLowerCase()
      if (!extension) throw new Refusal(422, 'BAD_EXTENSION', 'Only .ttf and .otf files are fonts here')
      if (body.get('licensed') !== 'true') throw new Refusal(422, 'NOT_LICENSED', 'You must be allowed to use the font')
      if (upload.size === 0) throw new Refusal(422, 'EMPTY', 'The file is empty')
      if (upload.size > MAX_FONT_BYTES) throw new Refusal(413, 'TOO_LARGE', 'The font is too large')
      // With 19 fonts stored, one more is accepted; with 20, it is refused.
      if (fonts.ownedBy(player.userId).length >= MAX_FONTS)
        throw new Refusal(409, 'LIMIT_REACHED', `${MAX_FONTS} fonts is the most`)
      const bytes = Buffer.from(await upload.arrayBuffer())
      const familyName = familyNameOf(bytes)
      // Undefined and an empty name are different answers here. This test must come first, because
      // the next one would also catch undefined.
      if (familyName === undefined) throw new Refusal(422, 'UNREADABLE', 'This is not a readable font')
      if (!familyName) throw new Refusal(422, 'NO_FAMILY', 'The font does not say its name')
      const id = randomUUID()
      const file = `fonts/${id}${extension}`
      // The file is saved before the record is added, so a failed save leaves no record without a
      // file.
      await files.save(file, bytes)
      const font = fonts.add({
        id,
        ownerId: player.userId,
        familyName,
        originalFilename: upload.name,
        sha256: createHash('sha256').update(bytes).digest('hex'),
        sizeBytes: bytes.length,
        file,
        createdAt: new Date(now()).toISOString(),
      })
      return reply(201, { id, familyName, sha256: font.sha256, originalFilename: upload.name })
    }),
    route('GET /api/fonts/:fontId/file', { access: 'player' }, (call) =>
      sendFile(call, files.pathOf(fonts.ownOne(call.player.userId, call.params.fontId).file)),
    ),
    route('DELETE /api/fonts/:fontId', { access: 'player' }, async ({ player, params }) => {
      const font = fonts.ownOne(player.userId, params.fontId)
      fonts.remove(font)
      await files.remove(font.file)
    }),
  ]
}
