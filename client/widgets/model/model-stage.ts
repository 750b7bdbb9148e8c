/*
 * Draws one GLTF model on a transparent canvas, with a fixed camera and lights. `load` fetches the
 * model, puts it into the scene and starts the frame loop, which asks for the motion again before
 * it renders. Until the model is there, `turn` has no effect. `dispose` ends the loop, and a model
 * that arrives later is freed instead of shown.
 */
import {
  ACESFilmicToneMapping,
  AmbientLight,
  Box3,
  Color,
  DirectionalLight,
  Group,
  Mesh,
  PerspectiveCamera,
  Scene,
  Timer,
  Vector3,
  WebGLRenderer,
  type Material,
  type Object3D,
} from 'three'
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js'

/**
 * On a screen with a ratio of 3, this draws 4 pixels per CSS pixel instead of 9.
 */
const MAX_PIXEL_RATIO = 2
const EXPOSURE = 1.2
/** Every model is scaled until its largest side has this length. */
const MODEL_SIZE = 2.2
const TURN_PER_FRAME = 0.01
/**
 * In radians: 100 pixels turn the model by 1, about 57 degrees.
 */
const TURN_PER_PIXEL = 0.01
const FLOAT_HEIGHT = 0.08
/**
 * One rise and fall takes 2π / 1.5, about 4.2 seconds.
 */
const FLOAT_SPEED = 1.5

const LIGHTS = [
  { color: 0xffffff, intensity: 1.2, from: [3, 4, 5] },
  { color: 0x8899ff, intensity: 0.4, from: [-3, 2, -2] },
  { color: 0xffffff, intensity: 0.6, from: [0, -2, -4] },
] as const

/** How the model is turned and moves. Read again for every frame. */
export interface ModelMotion {
  readonly rotateSpeed: number
  readonly float: boolean
  readonly autoRotate: boolean
}

export interface ModelLook {
  readonly size: number
  readonly color: string
  readonly rotationX: number
  readonly rotationY: number
  readonly lightIntensity: number
}

export type ModelStage = ReturnType<typeof createModelStage>

/** A small 3D scene with light and camera for one model. */
export function createModelStage(canvas: HTMLCanvasElement, look: ModelLook, motion: () => ModelMotion) {
  const renderer = new WebGLRenderer({ canvas, alpha: true, antialias: true })
  renderer.setPixelRatio(Math.min(window.devicePixelRatio, MAX_PIXEL_RATIO))
  renderer.setSize(look.size, look.size)
  renderer.toneMapping = ACESFilmicToneMapping
  renderer.toneMappingExposure = EXPOSURE

  const camera = new PerspectiveCamera(40, 1, 0.1, 100)
  camera.position.set(0, 0.5, 5)
  camera.lookAt(0, 0, 0)

  const scene = new Scene()
  scene.add(new AmbientLight(0xffffff, 0.6 * look.lightIntensity))
  for (const { color, intensity, from } of LIGHTS) {
    const light = new DirectionalLight(color, intensity * look.lightIntensity)
    light.position.fromArray(from)
    scene.add(light)
  }

  const timer = new Timer()
  let model: Object3D | undefined
  let isDisposed = false

  function draw(time: number) {
    timer.update(time)
    const { rotateSpeed, float, autoRotate } = motion()
    // In three's default XYZ order, the z turn applies first, so the model spins around its own
    // axis however x and y tilt it.
    if (model && autoRotate && rotateSpeed > 0) model.rotation.z += rotateSpeed * TURN_PER_FRAME
    // Computed from the elapsed time, not added up, so the height can't drift.
    if (model && float) model.position.y = Math.sin(timer.getElapsed() * FLOAT_SPEED) * FLOAT_HEIGHT
    renderer.render(scene, camera)
  }

  return {
    async load(path: string) {
      try {
        const { scene: loaded } = await new GLTFLoader().loadAsync(path)
        // `dispose` has already emptied the scene by then, so it can't have freed this model.
        if (isDisposed) return disposeOf(loaded)
        model = place(loaded, look)
        scene.add(model)
      } catch (error) {
        console.error(`Failed to load model from ${path}:`, error)
      }
      // Also reached after a failed load, which may end after `dispose`. The loop must not start
      // again then.
      if (!isDisposed) renderer.setAnimationLoop(draw)
    },

    resize: (size: number) => renderer.setSize(size, size),

    turn(across: number, down: number) {
      if (!model) return
      model.rotation.y += across * TURN_PER_PIXEL
      model.rotation.x += down * TURN_PER_PIXEL
    },

    dispose() {
      isDisposed = true
      renderer.setAnimationLoop(null)
      // Must come before `clear`, because the meshes are found by walking the scene.
      disposeOf(scene)
      scene.clear()
      renderer.dispose()
    },
  }
}

/** Centres the model, so that it turns around its middle, and scales it to the common size. */
function place(loaded: Object3D, { color, rotationX, rotationY }: ModelLook): Object3D {
  const box = new Box3().setFromObject(loaded)
  loaded.position.sub(box.getCenter(new Vector3()))
  // The offset stays on the inner object. Turning and scaling the group around it therefore keeps
  // the middle in place.
  const model = new Group().add(loaded)
  // With sides of 1, 4 and 2, the scale is 2.2 / 4 = 0.55.
  model.scale.setScalar(MODEL_SIZE / Math.max(...box.getSize(new Vector3())))
  model.rotation.set(rotationX, rotationY, 0)
  if (color) {
    const paint = new Color(color)
    for (const material of materialsOf(loaded)) if ('color' in material) material.color = paint
  }
  return model
}

function materialsOf(root: Object3D): Material[] {
  const materials: Material[] = []
  root.traverse((part) => {
    // A mesh has either one material or a list of them.
    if (part instanceof Mesh) materials.push(...[part.material as Material | Material[]].flat())
  })
  return materials
}

/** Frees the memory on the graphics card, which isn't released automatically. */
function disposeOf(root: Object3D) {
  for (const material of materialsOf(root)) material.dispose()
  root.traverse((part) => part instanceof Mesh && part.geometry.dispose())
}
