/** Answers as `fetch` does, but also tells how much has been sent: browsers tell that only an XMLHttpRequest. */
export function fetchWithProgress(
  address: string,
  { method = 'GET', headers, body = null, signal }: RequestInit,
  onProgress: (share: number) => void,
): Promise<Response> {
  return new Promise((resolve, reject) => {
    // Thrown inside the executor, the reason becomes a rejection. The abort listener below would
    // not hear of a signal that was aborted earlier.
    signal?.throwIfAborted()
    const request = new XMLHttpRequest()
    request.open(method, address)
    request.responseType = 'blob'
    // Headers can be set only between `open` and `send`.
    new Headers(headers).forEach((value, name) => request.setRequestHeader(name, value))
    request.upload.addEventListener('progress', ({ lengthComputable, loaded, total }) => {
      if (lengthComputable) onProgress(loaded / total)
    })
    // As with `fetch`, a 404 or 500 resolves too; only a broken connection or an abort rejects.
    request.addEventListener('load', () => resolve(responseOf(request)))
    request.addEventListener('error', () => reject(new TypeError('The request failed')))
    request.addEventListener('abort', () => reject(signal?.reason))
    signal?.addEventListener('abort', () => request.abort())
    request.send(body as XMLHttpRequestBodyInit | null)
  })
}

/**
 * The constructor of `Response` throws when one of these statuses comes with a body, even an empty
 * Blob.
 */
const WITHOUT_BODY = new Set([204, 205, 304])

function responseOf(request: XMLHttpRequest): Response {
  const { status, statusText } = request
  const lines = request.getAllResponseHeaders().split('\r\n').filter(Boolean)
  // Cuts at the first colon only, so that `date: Mon 10:20:30` keeps its whole time.
  const headers = lines.map((line) => [line.slice(0, line.indexOf(':')), line.slice(line.indexOf(':') + 1).trim()])
  const body = WITHOUT_BODY.has(status) ? null : (request.response as Blob)
  return new Response(body, { status, statusText, headers: headers as [string, string][] })
}
