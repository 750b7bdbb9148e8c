/*
 * Builds a heart from 40 blocks, one for each `#` in the pattern, and exports it as a binary glTF
 * blob behind an object URL.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial } from 'three'
import { GLTFExporter } from 'three/examples/jsm/exporters/GLTFExporter.js'

const HEART = ['.##..##.', '########', '########', '########', '.######.', '..####..', '...##...']

/** Makes a model of a heart from blocks, and returns its address as a .glb file. */
export async function createSampleModel(): Promise<string> {
  const heart = new Group()
  // On a grid of 1, a width of 0.95 leaves narrow gaps that keep the blocks apart.
  const block = new BoxGeometry(0.95, 0.95, 2)
  const paint = new MeshStandardMaterial({ color: '#ff4fb0', roughness: 0.4 })
  for (const [y, line] of HEART.entries()) {
    for (const [x, cell] of [...line].entries()) {
      if (cell !== '#') continue
      const cube = new Mesh(block, paint)
      // The y axis of three.js points up, so lower rows need negative values.
      cube.position.set(x, -y, 0)
      heart.add(cube)
    }
  }
  const file = await new GLTFExporter().parseAsync(heart, { binary: true })
  return URL.createObjectURL(new Blob([file as ArrayBuffer], { type: 'model/gltf-binary' }))
}
