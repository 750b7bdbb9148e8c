/*
 * Checks which reason `getPlaylistView` gives for a failed read.
 */
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { usePlaylistApi } from './playlists-api.ts'

// A 204 says that there is nothing, while null in place of a playlist is an error.
test.each([
  [403, 'private'],
  [404, 'deleted'],
  [204, 'deleted'],
  [500, 'error'],
  [() => null as unknown as object, 'error'],
])('a playlist that the service answers with %s is "%s"', async (answer, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ 'GET /api/playlists/p1': answer })
  expect(await usePlaylistApi().getPlaylistView('p1')).toEqual({ status: expected })
})
