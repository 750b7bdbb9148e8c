/*
 * Offers the built-in sounds to players as a library grouped by category, and lets admins list,
 * add, change, reorder and replace them. The handlers only check input and shape answers; the
 * rules about slugs, places and files are in kestovaSounds. Players see active sounds only, while
 * admins also get the retired ones.
 */
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { SOUND_CATEGORIES } from '../../../shared/style-packs/sound-categories.ts'
import { checkBody, reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import type { KestovaSound } from './records.ts'
import { uploadIn } from './upload-in.ts'

const MAX_SLUG = 64

const name = z.string().trim().min(1).max(80)
const category = z.enum(SOUND_CATEGORIES)
/**
 * Lowercase words or digits joined by single hyphens: "air-horn-2" passes, "air--horn" and "-horn"
 * don't.
 */
const newSound = z.object({
  slug: z
    .string()
    .max(MAX_SLUG)
    .regex(/^[a-z\d]+(-[a-z\d]+)*$/),
  name,
  category,
})
/**
 * There is no slug here, because templates refer to sounds by it.
 */
const change = z.object({ name, category, active: z.boolean() }).partial()

/** The built-in sounds. Players can choose them, and staff can change them. */
export function kestovaSoundRoutes({ kestovaSounds, files }: Service): Route[] {
  // Swaps the stored file name for an address and hides the place, which admins see only as the
  // order of the list.
  const view = ({ file, place: _place, ...sound }: KestovaSound) => ({ ...sound, url: files.address(file) })
  const access = 'admin'

  return [
    route('GET /api/kestova-sounds', { access: 'player' }, () => {
      const sounds = kestovaSounds.all().filter(({ active }) => active)
      return {
        categories: SOUND_CATEGORIES.map((each) => ({
          category: each,
          sounds: sounds
            .filter((sound) => sound.category === each)
            .map(({ slug, durationMs, file, ...sound }) => ({
              slug,
              name: sound.name,
              durationMs,
              url: files.address(file),
            })),
        })),
      }
    }),
    route('GET /api/management/kestova-sounds', { access }, () => kestovaSounds.all().map(view)),
    route('POST /api/management/kestova-sounds', { access }, async ({ form }) => {
      const body = await form()
      // Form fields don't pass through the route's body option, so they are collected here for
      // checkBody. A missing field becomes null, which the schema refuses.
      const fields = Object.fromEntries((['slug', 'name', 'category'] as const).map((key) => [key, body.get(key)]))
      return reply(201, view(await kestovaSounds.add(checkBody(newSound, fields), uploadIn(body))))
    }),
    route(
      'PATCH /api/management/kestova-sounds/order',
      { access, body: z.object({ ids: z.array(z.string()).max(10_000) }) },
      (call) => kestovaSounds.reorder(call.body.ids).map(view),
    ),
    route('PATCH /api/management/kestova-sounds/:id', { access, body: change }, ({ params, body }) =>
      view(kestovaSounds.change(params.id, defined(body))),
    ),
    route('POST /api/management/kestova-sounds/:id/file', { access }, async ({ params, form }) =>
      view(await kestovaSounds.replaceFile(params.id, uploadIn(await form()))),
    ),
  ]
}
