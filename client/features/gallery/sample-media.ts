/*
 * Makes two media files in the browser itself: a 3D model, exported from blocks that follow a text
 * pattern, and a short video, recorded from a canvas while a timer redraws it. Both functions
 * resolve to an object URL, which keeps its blob in memory until it is revoked or the page is
 * closed.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial } from 'three'
import { GLTFExporter } from 'three/examples/jsm/exporters/GLTFExporter.js'

const HEART = ['.##..##.', '########', '########', '########', '.######.', '..####..', '...##...']

/** A heart of blocks, as the address of a .glb file. */
export async function createSampleModel(): Promise<string> {
  const heart = new Group()
  const block = new BoxGeometry(0.95, 0.95, 2)
  const paint = new MeshStandardMaterial({ color: '#ff4fb0', roughness: 0.4 })
  for (const [y, line] of HEART.entries()) {
    for (const [x, cell] of [...line].entries()) {
      if (cell !== '#') continue
      const cube = new Mesh(block, paint)
      cube.position.set(x, -y, 0)
      heart.add(cube)
    }
  }
  const file = await new GLTFExporter().parseAsync(heart, { binary: true })
  return URL.createObjectURL(new Blob([file as ArrayBuffer], { type: 'model/gltf-binary' }))
}

const VIDEO_MS = 1000
const FRAMES_A_SECOND = 30

/** A square that wanders over green, as the address of a video file. */
export async function recordSampleVideo(): Promise<string> {
  // Without a given size, a canvas is 300 by 150 pixels. The square moves 10 pixels every 50 ms,
  // so after a second it is near 210 and still in view.
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser draws no canvas')
  let left = 0
  function draw() {
    if (!context) return
    context.fillStyle = '#115e52'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.fillStyle = '#2cddb9'
    context.fillRect((left += 10), 50, 50, 50)
  }
  draw()
  const recorder = new MediaRecorder(canvas.captureStream(FRAMES_A_SECOND))
  const recorded = new Promise<Blob>((resolve) => {
    recorder.addEventListener('dataavailable', ({ data }) => resolve(data))
  })
  // Started without a time slice, the recorder hands over its data in one piece after `stop`, so
  // the first event holds the whole video.
  recorder.start()
  const drawing = setInterval(draw, 50)
  setTimeout(() => {
    clearInterval(drawing)
    recorder.stop()
  }, VIDEO_MS)
  return URL.createObjectURL(await recorded)
}
