import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { messageOf } from '../../../shared/message-of.ts'
import { argList } from '../../media/tool/arg-list.ts'
import type { PictureWay } from '../../runtime/windows/desktop.ts'
import { pictureEnvironment } from '../window-picture.ts'
import type { SeenPicture } from './picture-source.ts'
import { readToolFeatures, SOFTWARE_ENCODER, type ToolFeatures } from './tool-features.ts'

const ONE_PICTURE_TIMEOUT_MS = 8_000
const execute = promisify(execFile)

/** A media tool with what it can do on this machine, as far as is known so far. */
export interface RecorderTool extends ToolFeatures {
  readonly path: string
  /** How it sees the desktop, the best way first. */
  ways: readonly PictureWay[]
}

/** A recording stayed without pictures although there was something to see. */
export class NothingRecorded extends Error {
  readonly picture: SeenPicture

  constructor(message: string, picture: SeenPicture) {
    super(message)
    this.picture = picture
  }
}

/** The media tools that can record. If something fails with one of them, it isn't tried again for the same game. */
export interface RecorderTools {
  /** The best that works. */
  choose(): Promise<RecorderTool>
  /** Finds out what failed and leaves it out from now on. Says whether there is something else to try. */
  learn(tool: RecorderTool, encoder: string, failure: NothingRecorded): Promise<boolean>
  /** Leaves out a way to see the desktop that shows only black, as long as there are others. */
  leaveBlack(tool: RecorderTool, way: PictureWay): void
  /** Forgets the failures: the game that has ended may have blocked the graphics card. */
  startOver(): void
}

interface RecorderToolsOptions {
  /** The best first. Others may come while the program runs. */
  findPaths: () => readonly string[]
  ways: readonly PictureWay[]
}

export function createRecorderTools({ findPaths, ways }: RecorderToolsOptions): RecorderTools {
  const tools = new Map<string, Promise<RecorderTool>>()
  const useless = new Set<string>()

  async function read(path: string): Promise<RecorderTool> {
    const features = await readToolFeatures(path)
    const known = ways.filter(({ name }) => features.opens(name))
    if (known.length === 0) throw new Error('it does not know how to see this desktop')
    return { ...features, path, ways: known }
  }

  async function choose(): Promise<RecorderTool> {
    const paths = findPaths()
    const last = paths.at(-1)
    const path = paths.find((each) => !useless.has(each)) ?? last
    if (!path) throw new Error('there is no media tool')
    const reading = tools.get(path) ?? read(path)
    tools.set(path, reading)
    try {
      return await reading
    } catch (error) {
      tools.delete(path)
      if (path === last) throw error
      leaveOut(path, messageOf(error))
      return choose()
    }
  }

  function leaveOut(path: string, reason: string) {
    console.warn(`[recorder] ${path} records nothing here: ${reason}`)
    useless.add(path)
  }

  /** False when there is no other. */
  function leaveWay(tool: RecorderTool, way: PictureWay, reason: string) {
    const others = tool.ways.filter((each) => each !== way)
    if (others.length === 0) return false
    console.warn(`[recorder] ${way.name} shows nothing here: ${reason}`)
    tool.ways = others
    return true
  }

  return {
    choose,
    leaveBlack: (tool, way) => void leaveWay(tool, way, 'the picture stays black'),
    startOver() {
      tools.clear()
      useless.clear()
    },
    async learn(tool, type, { message, picture }) {
      const encoder = tool.encoders.find((each) => each.type === type)
      if (encoder && encoder !== SOFTWARE_ENCODER && (await shows(tool, picture))) {
        console.warn(`[recorder] the ${encoder.name} encoder records nothing here: ${message}`)
        tool.encoders = tool.encoders.filter((each) => each !== encoder)
        return true
      }
      if (leaveWay(tool, picture.way, message)) return true
      if (tool.path === findPaths().at(-1)) return false
      leaveOut(tool.path, message)
      return true
    },
  }
}

/** Whether the tool sees the picture when it need not encode it. */
async function shows({ path }: RecorderTool, { input }: SeenPicture) {
  const onePicture = argList`-frames:v 1 -vf scale=8:8 -f rawvideo pipe:1`
  const options = {
    encoding: 'buffer',
    env: pictureEnvironment,
    timeout: ONE_PICTURE_TIMEOUT_MS,
    windowsHide: true,
  } as const
  const seen = await execute(path, ['-v', 'error', ...input, ...onePicture], options).catch(() => undefined)
  return seen !== undefined && seen.stdout.length > 0
}
