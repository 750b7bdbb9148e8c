// Builds the three cars from which players choose their favourite: `npx tsx scripts/build-car-models.ts`
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import {
  BoxGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Group,
  Mesh,
  MeshStandardMaterial,
  Shape,
  type BufferGeometry,
} from 'three'
import { GLTFExporter } from 'three/examples/jsm/exporters/GLTFExporter.js'

const target = join(import.meta.dirname, '../client/public/models')

/**
 * Corners in their order along the edge. The last is joined to the first, so the first isn't
 * repeated.
 */
type Points = readonly (readonly [x: number, y: number])[]

/** A car seen from its right side, in metres. Its front points to the right. */
interface Car {
  readonly paint: string
  readonly trim: string
  readonly body: Points
  readonly bodyWidth: number
  readonly cabin: Points
  readonly cabinWidth: number
  /**
   * `from` and `to` are places along the car, and `y` is the middle of a plate 0.07 thick: with
   * 1.6 it reaches from 1.565 to 1.635.
   */
  readonly roof: { readonly from: number; readonly to: number; readonly y: number }
  /**
   * Each entry is an axle and gives two wheels, one per side. The radius is also the height of the
   * axle, so that every wheel touches the ground at y = 0.
   */
  readonly wheels: readonly { readonly x: number; readonly radius: number; readonly width: number }[]
  /** Length, height and width of the part, and the place of its middle. */
  readonly extras: readonly {
    readonly size: readonly [number, number, number]
    readonly at: readonly [number, number, number]
    /**
     * The word `trim` stands for the car's own trim colour. Without a colour, the part gets the
     * car's paint.
     */
    readonly color?: string
  }[]
}

const LIGHT = '#ffe9b0'
const BRAKE = '#e0262f'

/**
 * The keys become the names of the files, so renaming one writes a new file and leaves the old one
 * in place.
 */
const CARS: Readonly<Record<string, Car>> = {
  // A short buggy on large wheels, with a wing high above its engine.
  octane: {
    paint: '#0a3fb0',
    trim: '#f06a00',
    body: [
      [-1.45, 0.55],
      [-1.5, 1],
      [-0.9, 1.12],
      [0.55, 1.02],
      [1.55, 0.72],
      [1.6, 0.5],
      [0.9, 0.38],
      [-1.1, 0.38],
    ],
    bodyWidth: 1.25,
    cabin: [
      [-0.85, 1.05],
      [-0.55, 1.58],
      [0.15, 1.58],
      [0.72, 0.98],
    ],
    cabinWidth: 0.98,
    roof: { from: -0.6, to: 0.2, y: 1.6 },
    wheels: [
      { x: -1, radius: 0.54, width: 0.42 },
      { x: 1.02, radius: 0.46, width: 0.36 },
    ],
    extras: [
      { size: [0.42, 0.07, 1.65], at: [-1.5, 1.72, 0] },
      { size: [0.1, 0.7, 0.08], at: [-1.42, 1.38, 0.45] },
      { size: [0.1, 0.7, 0.08], at: [-1.42, 1.38, -0.45] },
      { size: [0.95, 0.05, 0.28], at: [1, 0.93, 0], color: 'trim' },
      { size: [0.08, 0.16, 0.26], at: [1.55, 0.64, 0.4], color: LIGHT },
      { size: [0.08, 0.16, 0.26], at: [1.55, 0.64, -0.4], color: LIGHT },
      { size: [0.08, 0.14, 0.9], at: [-1.5, 0.82, 0], color: BRAKE },
    ],
  },
  // Long, flat and wide, with its cabin far back.
  dominus: {
    paint: '#8c0016',
    trim: '#f3f3f3',
    body: [
      [-2.1, 0.45],
      [-2.15, 0.86],
      [-1.2, 0.92],
      [0.4, 0.84],
      [2.1, 0.52],
      [2.2, 0.34],
      [1.9, 0.24],
      [-1.9, 0.24],
    ],
    bodyWidth: 1.85,
    cabin: [
      [-1.55, 0.88],
      [-0.95, 1.2],
      [-0.25, 1.2],
      [0.55, 0.8],
    ],
    cabinWidth: 1.3,
    roof: { from: -0.98, to: -0.22, y: 1.21 },
    wheels: [
      { x: -1.35, radius: 0.4, width: 0.34 },
      { x: 1.28, radius: 0.36, width: 0.3 },
    ],
    extras: [
      { size: [0.3, 0.06, 1.9], at: [-2.08, 1.06, 0] },
      { size: [0.12, 0.2, 0.08], at: [-2.05, 0.94, 0.6] },
      { size: [0.12, 0.2, 0.08], at: [-2.05, 0.94, -0.6] },
      { size: [0.5, 0.16, 0.5], at: [0.75, 0.82, 0], color: '#15151c' },
      { size: [0.08, 0.08, 0.44], at: [2.12, 0.46, 0.6], color: LIGHT },
      { size: [0.08, 0.08, 0.44], at: [2.12, 0.46, -0.6], color: LIGHT },
      { size: [0.06, 0.1, 1.6], at: [-2.15, 0.7, 0], color: BRAKE },
    ],
  },
  // Upright and square, with a roof that reaches to the rear.
  fennec: {
    paint: '#d99000',
    trim: '#1d1d26',
    body: [
      [-1.6, 0.42],
      [-1.65, 1.02],
      [0.75, 1.02],
      [1.55, 0.94],
      [1.66, 0.86],
      [1.66, 0.42],
      [1.5, 0.3],
      [-1.5, 0.3],
    ],
    bodyWidth: 1.62,
    cabin: [
      [-1.6, 1],
      [-1.42, 1.62],
      [0.3, 1.62],
      [0.78, 1],
    ],
    cabinWidth: 1.42,
    roof: { from: -1.5, to: 0.32, y: 1.64 },
    wheels: [
      { x: -1.02, radius: 0.4, width: 0.3 },
      { x: 1.02, radius: 0.4, width: 0.3 },
    ],
    extras: [
      { size: [0.34, 0.07, 1.36], at: [-1.68, 1.66, 0], color: 'trim' },
      { size: [0.1, 0.3, 1.66], at: [1.66, 0.5, 0], color: 'trim' },
      { size: [0.1, 0.3, 1.66], at: [-1.64, 0.5, 0], color: 'trim' },
      { size: [0.06, 0.2, 0.28], at: [1.7, 0.78, 0.55], color: LIGHT },
      { size: [0.06, 0.2, 0.28], at: [1.7, 0.78, -0.55], color: LIGHT },
      { size: [0.06, 0.3, 0.16], at: [-1.68, 0.86, 0.68], color: BRAKE },
      { size: [0.06, 0.3, 0.16], at: [-1.68, 0.86, -0.68], color: BRAKE },
    ],
  },
}

/** The outline as a solid of this width, centred on the car. */
function slab(outline: Points, width: number, edge: number): BufferGeometry {
  const shape = new Shape()
  outline.forEach(([x, y], index) => (index === 0 ? shape.moveTo(x, y) : shape.lineTo(x, y)))
  // The negative offset makes the bevel cut into the outline instead of growing beyond it, so the
  // corners given in CARS remain the outermost points.
  const bevel = { bevelSize: edge, bevelThickness: edge, bevelOffset: -edge, bevelSegments: 1 }
  // The bevels add `edge` at both ends, so the depth is shorter by twice that. With width 1.25 and
  // edge 0.08, the depth is 1.09 and the solid reaches from -0.08 to 1.17; moved by -0.545, it
  // lies between -0.625 and 0.625.
  return new ExtrudeGeometry(shape, { depth: width - 2 * edge, ...bevel }).translate(0, 0, edge - width / 2)
}

function build(car: Car): Group {
  const materials = new Map<string, MeshStandardMaterial>()
  // Gives parts of one colour the same material, so that the model holds each only once. The map
  // belongs to a single call of `build`, so cars share none.
  function paintOf(color: string) {
    const known = materials.get(color)
    if (known) return known
    const material = new MeshStandardMaterial({ color, roughness: 0.5, metalness: 0.1, flatShading: true })
    materials.set(color, material)
    return material
  }

  const model = new Group()
  const add = (geometry: BufferGeometry, color: string) => model.add(new Mesh(geometry, paintOf(color)))

  add(slab(car.body, car.bodyWidth, 0.08), car.paint)
  add(slab(car.cabin, car.cabinWidth, 0.06), '#10131c')
  const { from, to, y } = car.roof
  // For the octane this is a plate 0.8 long around x = -0.2. It is 0.1 narrower than the cabin,
  // which leaves 0.05 free on either side.
  add(new BoxGeometry(to - from, 0.07, car.cabinWidth - 0.1).translate((from + to) / 2, y, 0), car.paint)
  for (const { size, at, color = car.paint } of car.extras) {
    add(new BoxGeometry(...size).translate(...at), color === 'trim' ? car.trim : color)
  }
  for (const { x, radius, width } of car.wheels) {
    for (const side of [-1, 1]) {
      // The middle of the wheel lies a fifth of its width outside the body, so 70% of the wheel
      // stands out and 30% is sunk in. For the octane's front wheels: 0.625 + 0.072 = 0.697.
      const z = side * (car.bodyWidth / 2 + width * 0.2)
      // A cylinder stands upright at first. The quarter turn lays its axis across the car, and has
      // to come before the move, as it turns around the origin.
      const wheel = (size: number, depth: number) =>
        new CylinderGeometry(size, size, depth, 12).rotateX(Math.PI / 2).translate(x, radius, z)
      add(wheel(radius, width), '#17171d')
      // The hub is 0.04 wider than the tyre and so stands out by 0.02 at each face; at equal width
      // the two faces would coincide. A trim as dark as the tyre would hide it, so that one gets a
      // light grey. The comparison is with the exact colour of the fennec's trim: change both
      // together.
      add(wheel(radius * 0.55, width + 0.04), car.trim === '#1d1d26' ? '#c9ccd4' : car.trim)
    }
  }
  // Turns the group and not its geometries, so all the places above still count with the front at
  // +X.
  model.rotation.y = Math.PI / 2 // on the page the front is at -Z
  return model
}

/** The exporter reads its own blobs with the browser's FileReader, which Node lacks. */
class BlobReader {
  result: ArrayBuffer | undefined
  /**
   * Replaced by the exporter with its own handler, which then finds the bytes in `result`.
   */
  onloadend = () => {}
  async readAsArrayBuffer(blob: Blob) {
    // The result must be set before the handler runs. As await always gives way first, a handler
    // that is assigned just after the call to this method is still in time.
    this.result = await blob.arrayBuffer()
    this.onloadend()
  }
}
// Has to run before the first export below, since the exporter looks for FileReader among the
// globals.
Object.assign(globalThis, { FileReader: BlobReader })

mkdirSync(target, { recursive: true })
for (const [name, car] of Object.entries(CARS)) {
  // With `binary`, the exporter gives an ArrayBuffer instead of a JSON object, which makes the
  // cast below right.
  const file = await new GLTFExporter().parseAsync(build(car), { binary: true })
  writeFileSync(join(target, `${name}.glb`), Buffer.from(file as ArrayBuffer))
}
