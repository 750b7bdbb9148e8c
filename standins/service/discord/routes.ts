/*
 * Lets admins read the server's description and read or replace the greeting, which is validated
 * before the bot stores it.
 */
import { z } from 'zod'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { discordGuild } from './discord-bot.ts'

const BOT = '/api/management/discord-bot'

/**
 * All three fields are required, so a PATCH replaces the whole greeting. The limit of 2000 applies
 * to the text before its shortcodes are replaced.
 */
const welcome = z
  .object({
    enabled: z.boolean(),
    channelId: z.string().regex(/^\d+$/).nullable(),
    message: z.string().regex(/\S/).max(2000),
  })
  .refine(({ enabled, channelId }) => !enabled || channelId !== null, 'It needs a channel')

export const discordRoutes = ({ discordBot }: Service): Route[] => [
  route(`GET ${BOT}/guild`, { access: 'admin' }, () => discordGuild),
  route(`GET ${BOT}/welcome`, { access: 'admin' }, () => discordBot.welcome()),
  route(`PATCH ${BOT}/welcome`, { access: 'admin', body: welcome }, ({ body }) => discordBot.save(body)),
]
