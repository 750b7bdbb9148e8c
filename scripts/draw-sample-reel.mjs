// Draws the sample film for templates: one lap of a kart race, which ends where it begins, so that it can loop. Run it
// with `npx tsx`.
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { findTestBrowser } from '../tests/browser.ts'

/**
 * Films a three.js scene that is built inside a browser page and fetched from it one picture at a
 * time. `buildRace` goes to the page as source text, and the function it returns stays there as
 * `globalThis.draw`. `drawFilm` calls that with frame numbers, pipes the pictures into ffmpeg for
 * a large intermediate film, and compresses this in two passes. A picture depends only on its
 * frame number, and what moves goes through whole cycles in a film, so the frame after the last
 * would equal the first. The preview picture is cut from the wide intermediate, so the scratch
 * folder has to stay until then.
 */
const root = join(import.meta.dirname, '..')
const target = join(root, 'client', 'public', 'home-hero')
const FPS = 30
const SECONDS = 9
const FRAMES = SECONDS * FPS
const FILMS = [
  { name: 'clip-preview', width: 960, height: 540 },
  { name: 'clip-preview-mobile', width: 540, height: 960 },
]
/**
 * An average that the two passes aim at: 9 seconds at this rate are 5.4 million bits, or about 675
 * kB for a film.
 */
const BITS_PER_SECOND = 600_000
/** The second of the film that is used as its preview picture. */
const POSTER_SEC = 1

/** Runs in the page. Returns a function that draws one frame as a picture. */
async function buildRace({ width, height, frames }) {
  // The page gets this function as text, so nothing from the module around it can be used here.
  // What it needs comes in through the argument or is defined inside. `drawFilm` answers the
  // request for this path.
  const three = await import('/three.module.js')
  const { Vector3, Group, Mesh, Color } = three
  // A fixed seed gives both films the same scenery in each run. The numbers are handed out in
  // order, so one more call to `random` changes whatever is placed after it.
  let seed = 7
  const random = (from = 0, to = 1) => {
    // The first step gives 7 × 16807 = 117649, which is about 0.00005 of the modulus. The seed
    // stays between 1 and the modulus less 1, so the share is below 1 and `pick` stays within its
    // list.
    seed = (seed * 16807) % 2147483647
    return from + (seed / 2147483647) * (to - from)
  }
  const pick = (list) => list[Math.floor(random(0, list.length))]
  const paint = (color) => new three.MeshLambertMaterial({ color, flatShading: true })
  const scene = new three.Scene()
  scene.background = new Color('#8fd3f4')
  scene.fog = new three.Fog('#a9dcf2', 55, 170)

  function add(parent, geometry, material, [x, y, z] = [0, 0, 0], turn = [0, 0, 0]) {
    const mesh = new Mesh(geometry, typeof material === 'string' ? paint(material) : material)
    mesh.position.set(x, y, z)
    mesh.rotation.set(...turn)
    mesh.castShadow = mesh.receiveShadow = true
    parent.add(mesh)
    return mesh
  }
  const box = (parent, size, color, place, turn) => add(parent, new three.BoxGeometry(...size), color, place, turn)

  // The course of the track. Everything else is placed beside it.
  const corners = [[0, 0, 38], [26, 2, 33], [36, 3.5, 11], [29, 1.5, -6], [31, 0, -26], [9, 2, -38], [-15, 4, -29], [-23, 2, -9], [-37, 0, 3], [-28, 0, 28]] // prettier-ignore
  const rail = corners.map((corner) => new Vector3(...corner))
  const lap = new three.CatmullRomCurve3(rail, true, 'centripetal')
  // Samples about 0.6 apart, which `nearest` searches in place of the curve itself.
  const points = lap.getSpacedPoints(400)
  const up = new Vector3(0, 1, 0)
  /** One metre, as a share of the lap. */
  const metre = 1 / lap.getLength()
  // Points to the right of the direction of travel. The cross product with `up` has no height, so
  // the road stays level from side to side, even on a slope.
  const sideAt = (share) => lap.getTangentAt(share).cross(up).normalize()
  const onLap = (share, side = 0, lift = 0) => {
    // Brings any share into 0 to 1. The remainder of a negative number is negative in JavaScript,
    // so one more lap is added: -0.04 becomes 0.96. The camera needs this at the start, when it is
    // still behind the line.
    const at = ((share % 1) + 1) % 1
    return lap.getPointAt(at).addScaledVector(sideAt(at), side).addScaledVector(up, lift)
  }

  // Lays a ribbon along the lap, from one sideways distance to another. Each piece is two
  // triangles with six corners of its own, so its colour ends sharply at the next piece. The
  // number of pieces has to be a multiple of the colour pattern's length, or the pattern breaks
  // where the lap closes.
  function strip(from, to, lift, colorAt, pieces) {
    const places = []
    const colors = []
    for (let index = 0; index < pieces; index++) {
      const [a, b] = [index / pieces, (index + 1) / pieces]
      const [al, ar, bl, br] = [onLap(a, from, lift), onLap(a, to, lift), onLap(b, from, lift), onLap(b, to, lift)]
      for (const point of [al, ar, bl, bl, ar, br]) places.push(...point)
      for (let corner = 0; corner < 6; corner++) colors.push(...new Color(colorAt(index)))
    }
    const geometry = new three.BufferGeometry()
    geometry.setAttribute('position', new three.Float32BufferAttribute(places, 3))
    geometry.setAttribute('color', new three.Float32BufferAttribute(colors, 3))
    geometry.computeVertexNormals()
    const material = new three.MeshLambertMaterial({ vertexColors: true, side: three.DoubleSide })
    add(scene, geometry, material).castShadow = false
  }
  strip(-4.5, 4.5, 0.05, (index) => (index % 2 ? '#5d5a78' : '#615e7d'), 160)
  // The kerbs begin 0.1 inside the road's edge, so no gap shows. Road, middle line and kerbs have
  // different lifts, because surfaces at one height would flicker through each other. On the left
  // side the triangles wind the other way, which the double-sided material allows.
  for (const side of [-1, 1]) strip(side * 4.4, side * 5.2, 0.1, (index) => (index % 2 ? '#f4f1ea' : '#e5484d'), 240)
  strip(-0.12, 0.12, 0.08, (index) => (index % 3 ? '#5f5c7b' : '#e9e6f5'), 210)

  const ground = new three.PlaneGeometry(300, 300, 90, 90).rotateX(-Math.PI / 2)
  const nearest = (x, z) => {
    let best = { distance: Infinity, y: 0 }
    for (const point of points) {
      const distance = Math.hypot(point.x - x, point.z - z)
      if (distance < best.distance) best = { distance, y: point.y }
    }
    return best
  }
  // Up to 6 from the middle of the track, the ground lies 0.25 below it, which covers the kerbs
  // that end at 5.2. From 24 on there are only hills, and between them the two blend. With the
  // track at 2 and a hill of 6, a place at distance 15 gets half of each: 0.5 × 1.75 + 0.5 × 6 =
  // 3.875.
  const heightAt = (x, z) => {
    const { distance, y } = nearest(x, z)
    const hills = 5 + 5 * Math.sin(x / 17) * Math.cos(z / 21) + Math.max(0, Math.hypot(x, z) - 75) * 0.35
    const share = three.MathUtils.smoothstep(distance, 6, 24)
    return (y - 0.25) * (1 - share) + hills * share
  }
  const soil = ground.attributes.position
  for (let index = 0; index < soil.count; index++) {
    // The grid's corners are 3.33 apart and move by at most 1 each, so neighbours keep their order
    // and no triangle folds over.
    const [x, z] = [soil.getX(index) + random(-1, 1), soil.getZ(index) + random(-1, 1)]
    soil.setXYZ(index, x, heightAt(x, z), z)
  }
  // Gives each triangle its own corners. With shared ones, the greens would blend and the normals
  // would smooth the facets away.
  const meadow = ground.toNonIndexed()
  const greens = ['#63c74d', '#5fc34b', '#68cc52'].map((green) => new Color(green))
  const shades = []
  for (let face = 0; face < meadow.attributes.position.count / 3; face++) {
    const green = pick(greens)
    for (let corner = 0; corner < 3; corner++) shades.push(green.r, green.g, green.b)
  }
  meadow.setAttribute('color', new three.Float32BufferAttribute(shades, 3))
  meadow.computeVertexNormals()
  add(scene, meadow, new three.MeshLambertMaterial({ vertexColors: true }))

  for (let tree = 0; tree < 190; tree++) {
    const [x, z] = [random(-75, 75), random(-75, 75)]
    // A crown has a radius of up to 3.4, so at this distance it still stays clear of the kerb at
    // 5.2.
    if (nearest(x, z).distance < 9) continue
    const size = random(1.6, 3.4)
    const wood = new Group()
    // The trunk reaches a little into the ground, so that no gap shows on a slope. For a size of 2
    // it goes from -0.4 to 2.8, and the crown from about 1.8 to 5.8.
    box(wood, [0.5, size * 1.6, 0.5], '#7a5548', [0, size * 0.6, 0])
    const leaves = pick(['#f28bb5', '#f5a3c7', '#3fae6a', '#4cbf78', '#ffb85c', '#8ad05a'])
    add(wood, new three.IcosahedronGeometry(size, 1), leaves, [0, size * 1.9, 0], [random(0, 3), random(0, 3), 0])
    wood.position.set(x, heightAt(x, z), z)
    scene.add(wood)
  }
  for (let cloud = 0; cloud < 16; cloud++) {
    const angle = (cloud / 16) * 2 * Math.PI
    // Clouds are 150 from the centre, where the fog would swallow most of their colour, so they
    // are left out of it.
    const white = new three.MeshBasicMaterial({ color: '#f3fbff', fog: false })
    for (let puff = -1; puff < 2; puff++)
      add(scene, new three.IcosahedronGeometry(random(4, 8), 1), white, [Math.cos(angle) * 150 + puff * 7, random(44, 60), Math.sin(angle) * 150 + puff * 5]).castShadow = false // prettier-ignore
  }

  for (const [share, color] of [
    [0.1, '#ffc93c'],
    [0.42, '#7c5cff'],
    [0.74, '#ff6b6b'],
  ]) {
    // prettier-ignore
    const arch = new Group()
    for (let piece = 0; piece < 14; piece++) {
      // Dividing by 13 puts the first and the last of the 14 pieces at the two ends of the half
      // circle. The feet stand 6.6 from the middle, outside the kerbs.
      const angle = (piece / 13) * Math.PI
      const shade = piece % 2 ? color : '#fff7e0'
      const depth = piece % 2 ? 1.4 : 1.3
      box(arch, [depth, 1.9, depth], shade, [Math.cos(angle) * 6.6, Math.sin(angle) * 6.2, 0], [0, 0, angle])
    }
    arch.position.copy(onLap(share))
    // `lookAt` turns an object's +z towards the target, so the arch, built in x and y, stands
    // across the track. It needs the position from the line before.
    arch.lookAt(onLap(share + 2 * metre))
    scene.add(arch)
  }
  const paper = ['#ffd23f', '#ff4fb0', '#3da9ff', '#2cddb9', '#ffffff'].map((color) => new three.MeshBasicMaterial({ color, side: three.DoubleSide })) // prettier-ignore
  const confetti = Array.from({ length: 150 }, () => {
    const flake = add(scene, new three.PlaneGeometry(0.22, 0.16), pick(paper))
    flake.castShadow = false
    return {
      flake,
      share: pick([0.1, 0.42, 0.74]) + random(0, 20) * metre,
      side: random(-5, 5),
      turn: random(0, 6),
      from: random(),
    }
  })

  // Built with its nose towards +z, because `lookAt` turns that side forward. Its origin is on the
  // ground: the wheels' centres are as high as their radius, 0.45.
  function kart(color, helmet) {
    const body = new Group()
    box(body, [1.5, 0.35, 2.5], color, [0, 0.45, 0])
    box(body, [1.1, 0.3, 0.7], color, [0, 0.5, 1.5])
    box(body, [1.7, 0.14, 0.5], '#2b2d42', [0, 1.05, -1.25])
    box(body, [0.16, 0.5, 0.2], '#2b2d42', [0.5, 0.8, -1.2])
    box(body, [0.16, 0.5, 0.2], '#2b2d42', [-0.5, 0.8, -1.2])
    box(body, [0.8, 0.8, 0.6], '#f4f1ea', [0, 1, -0.35])
    add(body, new three.IcosahedronGeometry(0.52, 1), helmet, [0, 1.75, -0.3])
    box(body, [0.7, 0.2, 0.3], '#22223b', [0, 1.78, 0.08])
    const wheel = new three.CylinderGeometry(0.45, 0.45, 0.4, 10)
    for (const [x, z] of [
      [0.95, 1],
      [-0.95, 1],
      [0.95, -0.9],
      [-0.95, -0.9],
    ])
      // prettier-ignore
      add(body, wheel, '#22223b', [x, 0.45, z], [0, 0, Math.PI / 2])
    scene.add(body)
    return body
  }
  // `ahead` is in metres, `sway` is added to `side` in both directions, and `waves` counts the
  // swerves in a lap. `waves` has to be whole, or the kart jumps when the film loops. The third
  // kart goes farthest out, to 1.8 + 1.3 = 3.1; with 1.15 for its wheels that is 4.25, inside the
  // road's 4.5.
  const karts = [
    { body: kart('#2cddb9', '#ff5a5f'), ahead: 0, side: 0.3, sway: 1.5, waves: 2 },
    { body: kart('#ffc93c', '#3da9ff'), ahead: 10, side: -2, sway: 1, waves: 3 },
    { body: kart('#ff4fb0', '#ffffff'), ahead: 18, side: 1.8, sway: 1.3, waves: 1 },
    { body: kart('#7c5cff', '#ffd23f'), ahead: 29, side: -0.5, sway: 2, waves: 2 },
  ]

  scene.add(new three.HemisphereLight('#e6f6ff', '#7fb069', 1.7))
  const sun = new three.DirectionalLight('#fff0cf', 2.6)
  sun.castShadow = true
  sun.shadow.mapSize.set(2048, 2048)
  sun.shadow.normalBias = 0.03
  // Shadows are drawn only inside this box of 90 by 90. It moves along with the sun, which each
  // frame places anew.
  Object.assign(sun.shadow.camera, { left: -45, right: 45, top: 45, bottom: -45, far: 200 })
  scene.add(sun, sun.target)

  const renderer = new three.WebGLRenderer({ antialias: true, preserveDrawingBuffer: true })
  renderer.setSize(width, height)
  renderer.shadowMap.enabled = true
  // The angle is the vertical one. At 68 degrees the upright film still sees only about 42 degrees
  // from side to side, so it needs more than the wide one.
  const camera = new three.PerspectiveCamera(width > height ? 52 : 68, width / height, 0.1, 400)

  return (frame) => {
    const share = frame / frames
    for (const { body, ahead, side, sway, waves } of karts) {
      const sideOf = (at) => side + sway * Math.sin(at * 2 * Math.PI * waves)
      body.position.copy(onLap(share + ahead * metre, sideOf(share)))
      // Looks at the point that the kart reaches 1.5 metres later, with the sway it has there, so
      // the nose turns into a swerve.
      body.lookAt(onLap(share + (ahead + 1.5) * metre, sideOf(share + 1.5 * metre)))
    }
    for (const { flake, share: at, side, turn, from } of confetti) {
      // Each flake falls five times in a film, once in 54 frames; a whole number keeps the loop
      // closed. With `from` at 0.9 and a share of 0.04, `fall` is 1.1, which wraps to 0.1, and the
      // flake is at 8 × 0.9 = 7.2.
      const fall = (from + share * 5) % 1
      flake.position.copy(onLap(at, side + Math.sin(fall * 6 + turn), 8 * (1 - fall)))
      flake.rotation.set(turn + fall * 12, turn + fall * 9, 0)
    }
    // The camera follows the first kart, but only 70% of its way sideways, so the kart still moves
    // within the picture.
    const aside = 0.7 * (karts[0].side + karts[0].sway * Math.sin(share * 2 * Math.PI * karts[0].waves))
    camera.position.copy(onLap(share - 10 * metre, aside, 3.7))
    camera.lookAt(onLap(share + 10 * metre, aside, 1.2))
    sun.target.position.copy(onLap(share + 24 * metre))
    sun.position.copy(sun.target.position).add(new Vector3(-40, 60, 25))
    renderer.render(scene, camera)
    return renderer.domElement.toDataURL('image/jpeg', 0.97)
  }
}

const run = (...options) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...options], { stdio: 'inherit' })

async function drawFilm(browser, { name, width, height }, scratch) {
  const page = await browser.newPage()
  // The address is made up, and its requests are answered from here. The bare address gives a
  // nearly empty page, and a path gives the file of that name from three's build folder, also for
  // modules that three imports from there.
  await page.route('http://reel.test/**', (route) => {
    const file = new URL(route.request().url()).pathname.slice(1)
    return file ? route.fulfill({ path: join(root, 'node_modules/three/build', file) }) : route.fulfill({ body: '<p>', contentType: 'text/html' }) // prettier-ignore
  })
  await page.goto('http://reel.test/')
  const setup = JSON.stringify({ width, height, frames: FRAMES })
  // Putting the function into the string inserts its source. The drawing function cannot leave the
  // page as a value, so it is kept in a global there, and `evaluate` waits until the scene is
  // built.
  await page.evaluate(`(${buildRace})(${setup}).then((draw) => { globalThis.draw = draw })`)

  const raw = join(scratch, `${name}.mkv`)
  const encoder = spawn('ffmpeg', ['-v', 'error', '-y', '-f', 'image2pipe', '-c:v', 'mjpeg', '-r', String(FPS), '-i', '-', '-c:v', 'libx264', '-crf', '8', '-preset', 'veryfast', raw], { stdio: ['pipe', 'inherit', 'inherit'] }) // prettier-ignore
  for (let frame = 0; frame < FRAMES; frame++) {
    const picture = await page.evaluate((at) => globalThis.draw(at), frame)
    // The picture is a data URL, and its bytes follow the comma. When ffmpeg is slower than the
    // drawing, `write` returns false, and waiting for the drain keeps the pictures from piling up
    // in memory.
    if (!encoder.stdin.write(Buffer.from(picture.split(',')[1], 'base64'))) await once(encoder.stdin, 'drain')
  }
  // The end of the input lets ffmpeg finish the file. The passes below read it, so they have to
  // wait for the exit.
  encoder.stdin.end()
  await once(encoder, 'exit')
  await page.close()

  // Both passes need the same coding options. The first only writes statistics, under a name of
  // its own for each film, and the second uses them to share out the bits.
  const usual = ['-i', raw, '-an', '-c:v', 'libx264', '-preset', 'veryslow', '-tune', 'animation', '-b:v', String(BITS_PER_SECOND), '-pix_fmt', 'yuv420p', '-passlogfile', join(scratch, name)] // prettier-ignore
  run(...usual, '-pass', '1', '-f', 'null', '-')
  // `+faststart` puts the film's index at its front, so that a browser can begin to play before it
  // has the whole file.
  run(...usual, '-pass', '2', '-movflags', '+faststart', join(target, `${name}.mp4`))
  return raw
}

const scratch = mkdtempSync(join(tmpdir(), 'sample-reel-'))
mkdirSync(target, { recursive: true })
/**
 * These flags let WebGL draw in software, so no graphics card is needed.
 */
const browser = await chromium.launch({
  executablePath: findTestBrowser(),
  args: ['--enable-unsafe-swiftshader', '--use-angle=swiftshader'],
})
/**
 * The second film starts only once the first is done. Only the first one's intermediate is kept by
 * name, for the preview picture.
 */
const [wide] = [await drawFilm(browser, FILMS[0], scratch), await drawFilm(browser, FILMS[1], scratch)]
run('-ss', String(POSTER_SEC), '-i', wide, '-frames:v', '1', '-q:v', '5', join(target, 'clip-preview-poster.jpg'))
await browser.close()
rmSync(scratch, { recursive: true })
