/** A stand-in for Twitch's past broadcasts: one short video plays the part of all of them. */
import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:https'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { makeFolder } from '../service/data/table.ts'
import { createMediaTool } from '../service/media/media-tool.ts'
import { makeCertificate } from './certificate.ts'

const VIDEO_SEC = 12
/**
 * Given out by `giveToken` and expected back as `nauthsig` before a master playlist is served.
 */
const SIGNATURE = 'signed-by-twitch'

/** The ids of videos that can't be downloaded. */
export const RESTRICTED_VIDEO = '403'
export const DELETED_VIDEO = '404'
/**
 * Its playlist is served without the end mark, like that of a broadcast that still goes on.
 */
export const UNFINISHED_VIDEO = '425'

/** Also offers the sound alone, as Twitch's own master playlists do. */
const MASTER_PLAYLIST = `#EXTM3U
#EXT-X-STREAM-INF:BANDWIDTH=9000000,CODECS="mp4a.40.2",VIDEO="audio_only"
/audio.m3u8
#EXT-X-STREAM-INF:BANDWIDTH=230000,RESOLUTION=284x160,VIDEO="160p30"
/small.m3u8
#EXT-X-STREAM-INF:BANDWIDTH=6000000,RESOLUTION=640x360,VIDEO="chunked"
`

/** Key and certificate, made once for each folder. Programs that connect must be told to trust them. */
function identityIn(folder: string) {
  const [keyPath, certificatePath] = [join(folder, 'key.pem'), join(folder, 'certificate.pem')]
  // The certificate is written last, so its presence means that the key was written before it.
  // After a start that broke off between the two, both are made again, and they keep matching.
  if (!existsSync(certificatePath)) {
    const { key, certificate } = makeCertificate()
    writeFileSync(keyPath, key, { mode: 0o600 })
    writeFileSync(certificatePath, certificate)
  }
  return { certificatePath, key: readFileSync(keyPath), cert: readFileSync(certificatePath) }
}

async function makeVideo(folder: string) {
  const playlist = join(folder, 'video.m3u8')
  if (existsSync(playlist)) return
  const picture = ['-f', 'lavfi', '-i', `testsrc2=s=640x360:r=30:d=${VIDEO_SEC}`]
  const sound = ['-f', 'lavfi', '-i', `sine=f=330:r=48000:d=${VIDEO_SEC}`]
  // At 30 pictures a second, a key picture after 60 allows a cut every 2 s, so the 12 s can be
  // split into pieces of 4 s: part0, part1 and part2.
  const encoding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-g', '60', '-c:a', 'aac']
  const hls = ['-f', 'hls', '-hls_time', '4', '-hls_playlist_type', 'vod', '-hls_segment_filename']
  await createMediaTool().run([...picture, ...sound, ...encoding, ...hls, join(folder, 'part%d.ts'), playlist])
}

/**
 * `value` is JSON text inside the JSON answer, so the caller has to parse twice. A restricted
 * video still gets a signed token, which says that it is forbidden, while a deleted one gets null
 * in place of the token.
 */
async function giveToken(request: IncomingMessage) {
  const { variables } = JSON.parse(await text(request)) as { variables: { vodID: string } }
  const { vodID } = variables
  const value = JSON.stringify({ vod_id: vodID, authorization: { forbidden: vodID === RESTRICTED_VIDEO } })
  const token = vodID === DELETED_VIDEO ? null : { value, signature: SIGNATURE }
  return JSON.stringify({ data: { videoPlaybackAccessToken: token } })
}

export async function startTwitch({ folder, port = 0 }: { folder: string; port?: number }) {
  makeFolder(folder)
  const { certificatePath, ...identity } = identityIn(folder)
  let videoIsMade: Promise<void> | undefined

  async function contentAt({ pathname, searchParams }: URL, request: IncomingMessage) {
    if (pathname === '/gql' && request.method === 'POST') return giveToken(request)
    const videoId = /^\/vod\/(\d+)\.m3u8$/.exec(pathname)?.[1]
    // The master playlist ends with the line that describes the "chunked" quality, so the path
    // added here becomes the address of that quality. For video 7 it is /7/video.m3u8.
    if (videoId && searchParams.get('nauthsig') === SIGNATURE) return `${MASTER_PLAYLIST}/${videoId}/video.m3u8\n`
    const [, ofVideo, file = ''] = /^\/(\d+)\/(video\.m3u8|part\d+\.ts)$/.exec(pathname) ?? []
    if (!ofVideo) return undefined
    // Requests that come while the video is being made wait for the same promise, so ffmpeg
    // doesn't write the same files twice at once.
    await (videoIsMade ??= makeVideo(folder))
    const content = readFileSync(join(folder, file))
    return ofVideo === UNFINISHED_VIDEO ? content.toString().replace('#EXT-X-ENDLIST', '') : content
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const content = await contentAt(new URL(request.url ?? '/', 'https://localhost'), request)
    response.writeHead(content === undefined ? 404 : 200).end(content)
  }

  const server = createServer(identity, (request, response) => {
    answer(request, response).catch(() => response.writeHead(500).end())
  })
  server.listen(port, '127.0.0.1')
  // With port 0 the system picks a free port, which `address()` knows once the server listens.
  await once(server, 'listening')
  return {
    url: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    certificatePath,
    close() {
      // `close` alone would let requests that are under way run on.
      server.closeAllConnections()
      server.close()
    },
  }
}
