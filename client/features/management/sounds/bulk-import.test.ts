import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useBulkImport } from './use-bulk-import.ts'

test('after a failed import, only what is still missing is imported again', async () => {
  let isBroken = true
  const { count } = fakeService({
    'POST /api/management/kestova-sounds': ({ body }) => {
      const slug = String((body as FormData).get('slug'))
      return isBroken && slug === 'boom-3' ? 422 : { id: slug, name: slug, slug }
    },
  })
  const created: string[] = []
  const bulk = inSetup(() =>
    useBulkImport({
      taken: () => new Set(['boom', ...created]),
      onCreated: ({ slug }) => created.push(slug),
      reload: () => expect.unreachable(),
    }),
  )
  bulk.add(['Boom.wav', 'boom.mp3', '★.ogg'].map((name) => new File(['…'], name)))
  expect(bulk.rows.map(({ slug }) => slug)).toEqual(['boom-2', 'boom-3', 'sound'])

  await bulk.importAll()
  expect(bulk.rows.map(({ status }) => status)).toEqual(['done', 'failed', 'done'])
  isBroken = false
  await bulk.importAll()
  expect(created).toEqual(['boom-2', 'sound', 'boom-3'])
  expect(count('POST /api/management/kestova-sounds')).toBe(4)
})
