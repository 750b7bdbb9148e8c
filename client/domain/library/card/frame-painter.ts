/** Runs in a worker, because scaling and compressing a picture would block the page for several frames. */
const QUALITY = 0.85

interface PaintRequest {
  frame: VideoFrame
  width: number
}

async function paint({ frame, width }: PaintRequest): Promise<Blob | undefined> {
  const canvas = new OffscreenCanvas(width, Math.round((width * frame.displayHeight) / frame.displayWidth))
  canvas.getContext('2d')?.drawImage(frame, 0, 0, canvas.width, canvas.height)
  frame.close()
  return canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY }).catch(() => undefined)
}

self.addEventListener('message', async ({ data, ports }: MessageEvent<PaintRequest>) => {
  ports[0]?.postMessage(await paint(data))
})
