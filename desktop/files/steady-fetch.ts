const SILENCE_MS = 60_000

/**
 * `fetch` for content of any size: no limit for the whole, but it fails when the server has sent nothing for a minute.
 * Plain `fetch` would wait for five.
 */
export async function steadyFetch(url: string, init: RequestInit = {}, silenceMs = SILENCE_MS): Promise<Response> {
  const silence = new AbortController()
  const timer = setTimeout(() => silence.abort(new Error('timed out')), silenceMs).unref()
  const signals = [silence.signal, init.signal].filter((signal) => signal instanceof AbortSignal)
  try {
    const response = await fetch(url, { ...init, signal: AbortSignal.any(signals) })
    if (!response.body) clearTimeout(timer)
    const listened = response.body?.pipeThrough(
      new TransformStream<Uint8Array, Uint8Array>({
        transform(chunk, content) {
          timer.refresh()
          content.enqueue(chunk)
        },
        flush: () => clearTimeout(timer),
      }),
    )
    return new Response(listened ?? null, response)
  } catch (error) {
    clearTimeout(timer)
    throw error
  }
}
