const FRAME_MS = 30
const LENGTH_MS = 500

/** Records a short video of a changing colour. Returns its address. */
export async function recordVideo(): Promise<string> {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  let hue = 0
  const painting = setInterval(() => {
    if (context) context.fillStyle = `hsl(${(hue += 12)} 60% 40%)`
    context?.fillRect(0, 0, canvas.width, canvas.height)
  }, FRAME_MS)
  const recorder = new MediaRecorder(canvas.captureStream())
  const recorded = new Promise<Blob>((resolve) => {
    recorder.addEventListener('dataavailable', ({ data }) => resolve(data), { once: true })
  })
  // Recording starts with the first picture.
  recorder.addEventListener('start', () => setTimeout(() => recorder.stop(), LENGTH_MS))
  recorder.start()
  const address = URL.createObjectURL(await recorded)
  clearInterval(painting)
  return address
}
