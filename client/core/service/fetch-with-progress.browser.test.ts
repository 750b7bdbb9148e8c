/*
 * Sends a real request from the browser, to check that an abort rejects with the reason given to
 * the signal, both during the upload and before it.
 */
import { expect, test } from 'vitest'
import { fetchWithProgress } from './fetch-with-progress.ts'

test('an upload ends with its signal, and does not begin after it', async () => {
  const controller = new AbortController()
  const { signal } = controller
  const send = () => fetchWithProgress(location.href, { method: 'POST', body: new Blob(['film']), signal }, () => {})
  const sent = send()
  controller.abort(new Error('Enough'))
  await expect(sent).rejects.toThrow('Enough')
  await expect(send()).rejects.toThrow('Enough')
})
