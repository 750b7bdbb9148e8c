/*
 * Reads and replaces the layout of a profile, in two variants that the view parameter selects. A
 * change is checked in two steps: the route limits the length of the list, then the handler
 * applies the schema of the chosen variant. The checked list replaces the stored one as a whole.
 */
import { z } from 'zod'
import type { SharedBlockLayout, WidgetLayout } from '../../../shared/service/profiles.ts'
import { checkBody, route, type Route } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Service } from '../topics.ts'
import { widgetView } from './profiles.ts'

const WIDGETS = [
  'LINKS',
  'POSTS',
  'RATINGS',
  'PLAYLISTS',
  'ACHIEVEMENTS',
  'VERIFIED_GAMES',
  'DISCORD',
  'TWITCH',
  'YOUTUBE',
  'STEAM',
  'XBOX',
  'MINECRAFT',
  'EPIC_GAMES',
  'ROBLOX',
  'ITCHIO',
] as const
const SHARED_BLOCKS = ['YOUTUBE_VIDEO', 'TWITCH_STREAM', 'FEATURED_LINK', 'LINKS', 'DISCORD_SERVERS'] as const

/**
 * Both schemas spread these fields, so a new one here becomes part of each layout.
 */
const place = { displayOrder: z.int().min(0).max(100), hidden: z.boolean() }
/**
 * A set drops repeated keys: LINKS, POSTS, LINKS leaves two keys for three places and is refused.
 */
const isEachOnce = (places: readonly { widgetKey: string }[]) =>
  new Set(places.map(({ widgetKey }) => widgetKey)).size === places.length
const widgets: z.ZodType<readonly Required<WidgetLayout>[]> = z
  .array(z.object({ widgetKey: z.enum(WIDGETS), size: z.enum(['SMALL', 'LARGE']), ...place }))
  .refine(isEachOnce, 'Names a box twice')
const sharedBlocks: z.ZodType<readonly Required<SharedBlockLayout>[]> = z
  .array(z.object({ widgetKey: z.enum(SHARED_BLOCKS), ...place }))
  .refine(isEachOnce, 'Names a block twice')

/** The order of the boxes on a profile, and of the blocks on the shared one. */
export const layoutRoutes = ({ people, profiles, notifications }: Service): Route[] => [
  route('GET /api/users/:userId/profile/widget-layout', { access: 'visitor' }, ({ params, player, query }) => {
    // Someone who may not read the profile gets an empty list, not an error.
    if (!people.mayRead(player, params.userId)) return []
    const page = profiles.pageOf(params.userId)
    return query.get('view') === 'SHARED' ? page.sharedBlocks : page.widgets.map(widgetView)
  }),
  route(
    'PATCH /api/users/:userId/profile/widget-layout',
    { access: 'player', body: z.array(z.unknown()).max(WIDGETS.length) },
    ({ params, player, query, body }) => {
      refuseForeign(player, params.userId)
      const isShared = query.get('view') === 'SHARED'
      // The body is still unknown data here, because its schema depends on the query. The check
      // runs before profiles.change is called, so a refused body changes nothing.
      const page = isShared
        ? profiles.change(player, { sharedBlocks: checkBody(sharedBlocks, body) })
        : profiles.change(player, { widgets: checkBody(widgets, body) })
      notifications.signal(player.userId, 'USER_UPDATED')
      return isShared ? page.sharedBlocks : page.widgets
    },
  ),
]
