import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { stopAndWait } from '../sidecar-process.ts'

const execute = promisify(execFile)
/** The window manager and the sound server answer within this time, however busy the machine is. */
const START_MS = 60_000

export interface TestDesktop {
  /** Starts a program on this desktop; it ends with the desktop. */
  run(command: string, ...args: string[]): ChildProcess
  close(): Promise<void>
}

const soundServer = (socket: string) => `
load-module module-null-sink sink_name=speakers sink_properties=device.description=Speakers
load-module module-null-sink sink_name=headphones
load-module module-null-sink sink_name=voice
load-module module-remap-source source_name=microphone master=voice.monitor source_properties=device.description=Microphone
load-module module-null-source source_name=headset
set-default-sink speakers
set-default-source microphone
load-module module-native-protocol-unix auth-anonymous=1 socket=${socket}
`

/**
 * A screen, a window manager, speakers and a microphone that nobody sees or hears. They become this process's own: what
 * it records or starts from then on is there. What is played to the output "voice" comes out of the microphone.
 */
export async function startTestDesktop({ width = 1280, height = 720 } = {}): Promise<TestDesktop> {
  const folder = await mkdtemp(join(tmpdir(), 'kestova-desktop-'))
  const { DISPLAY, PULSE_SERVER, PULSE_RUNTIME_PATH } = process.env
  const before = { DISPLAY, PULSE_SERVER, PULSE_RUNTIME_PATH }
  const running: ChildProcess[] = []
  const run = (command: string, ...args: string[]) => {
    const child = spawn(command, args, { stdio: 'ignore' })
    child.on('error', (error) => console.warn(`[test desktop] ${error.message}`))
    running.unshift(child)
    return child
  }

  const screen = ['-displayfd', '3', '-screen', '0', `${width}x${height}x24`, '-nolisten', 'tcp']
  const server = spawn('Xvfb', screen, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
  running.push(server)
  const [number] = (await once(server.stdio[3] as NodeJS.ReadableStream, 'data')) as [Buffer]
  process.env['DISPLAY'] = `:${number.toString().trim()}`
  run('openbox')

  process.env['PULSE_RUNTIME_PATH'] = folder // else it makes another one, and leaves it
  const socket = join(folder, 'sound')
  const script = join(folder, 'sound.pa')
  await writeFile(script, soundServer(socket))
  const quiet = ['--daemonize=no', '--use-pid-file=no', '--exit-idle-time=-1', '--disable-shm=yes']
  run('env', `XDG_RUNTIME_DIR=${folder}`, `HOME=${folder}`, 'pulseaudio', '-n', '-F', script, ...quiet)
  process.env['PULSE_SERVER'] = `unix:${socket}`
  await execute('sh', ['-c', 'until pactl info && wmctrl -m; do sleep 0.1; done'], { timeout: START_MS })

  return {
    run,
    async close() {
      for (const child of running) await stopAndWait(child, 2_000)
      for (const [name, value] of Object.entries(before))
        if (value === undefined) delete process.env[name]
        else process.env[name] = value
      await rm(folder, { recursive: true, force: true })
    },
  }
}
