/*
 * Measures how far the process's resident memory rises while a 600 MB file is sent, as a feed post
 * with the argument "post" and as a plain upload otherwise. A local service must already be
 * listening.
 */
import { ftruncateSync, openSync, rmSync } from 'node:fs'
import { createFeedPosts } from './cloud/feed-posts.ts'
import { createServiceApi } from './cloud/service-api.ts'
import { sendFile } from './cloud/send-file.ts'
const path = '/tmp/post-mem.bin'
const size = 600 * 2 ** 20
// Sets the size without writing 600 MB of content first.
ftruncateSync(openSync(path, 'w'), size)
let peak = 0
const before = process.memoryUsage().rss
setInterval(() => (peak = Math.max(peak, process.memoryUsage().rss)), 5).unref()
const url = 'http://127.0.0.1:45991'
const api = createServiceApi({ serviceUrl: url, accessToken: () => 't' })
if (process.argv[2] === 'post')
  console.log(await createFeedPosts(api).postClip({ path, name: 'a"b.mp4', contentType: 'video/mp4' }, { caption: 'x' }))
else console.log(await sendFile(url, { path, size, contentType: 'video/mp4' }))
console.log(Math.round((peak - before) / 2 ** 20) + ' MB more')
rmSync(path)
process.exit(0)
