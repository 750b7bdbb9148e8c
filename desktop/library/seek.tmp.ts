/*
 * Measures how fast serveMediaRequest answers seeks in a large file, and logs resident memory
 * while responses are dropped early and after one full read.
 */
import { serveMediaRequest } from './media-files.ts'
const rss = () => Math.round(process.memoryUsage().rss / 1e6)
console.log('rss', rss())
for (let i = 0; i < 30; i++) {
  const start = performance.now()
  const abort = new AbortController()
  // The last start is 29 × 60 MB = 1.74 GB, so the file has to be longer than that.
  const response = await serveMediaRequest({ method: 'GET', headers: new Headers({ range: `bytes=${i * 60_000_000}-` }), signal: abort.signal }, '/tmp/big.mp4')
  const reader = response.body!.getReader()
  await reader.read()
  const ms = performance.now() - start
  // Alternates the two ways a response can end early.
  if (i % 2) abort.abort(); else await reader.cancel()
  if (i % 10 === 0) console.log(response.status, ms.toFixed(1), 'ms', rss())
}
const whole = await serveMediaRequest({ method: 'GET', headers: new Headers() }, '/tmp/big.mp4')
let n = 0
for await (const chunk of whole.body!) n += chunk.length
console.log(n, 'bytes', rss(), 'MB')
