/*
 * Runs the start command as a child process in a fresh home folder and checks how Kestova starts,
 * shares its service, is rebuilt or updated, and ends. `run` only spawns the command, `start` also
 * waits for its address, and `interrupt` ends it and waits for its exit. The home folder is
 * different for each test, so `running` can recognise the processes of a test by it. The tests use
 * this to see that nothing is left, and `afterEach` to clear up. It reads `/proc`, so the tests
 * are skipped on other systems than Linux.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { TestView } from '../desktop/runtime/test-control.ts'
import { ensureDisplay } from './display.ts'
import { openMainPage, until } from './kestova.ts'
import { signIn } from './sign-in.ts'

let hideDisplay: () => void
let home: string
beforeAll(async () => {
  hideDisplay = await ensureDisplay()
})
afterAll(() => hideDisplay())
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'kestova-command-'))
})
afterEach(() => {
  // The processes go first, because they could still write into the folder. Removing it is tried
  // again if it is not yet empty.
  for (const pid of running().keys()) process.kill(pid, 'SIGKILL')
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

/** All processes that the command has started, directly or not, with their command lines. */
function running(): Map<number, string> {
  const found = new Map<number, string>()
  // Names in `/proc` that are not numbers become `NaN` and are filtered out.
  for (const pid of readdirSync('/proc').map(Number).filter(Boolean)) {
    try {
      // Children inherit HOME, so programs started indirectly are found too. The zero byte ends
      // the entry; without it, a longer path with the same beginning would match.
      const isOurs = readFileSync(`/proc/${pid}/environ`, 'utf8').includes(`HOME=${home}\0`)
      const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ')
      // A process that has ended but was not yet collected by its parent has an empty command line
      // and does not count.
      if (isOurs && command !== '') found.set(pid, command)
    } catch {
      // The process has just ended.
    }
  }
  return found
}

/**
 * The given environment is spread last, so a test can replace the defaults. Port 0 lets the system
 * choose a free one. `project` is the folder whose `scripts/start.mjs` runs.
 */
function run(environment: Record<string, string>, { project = '.', args = [] as string[] } = {}) {
  const command = spawn(process.execPath, ['scripts/start.mjs', ...args], {
    cwd: project,
    env: {
      ...process.env,
      HOME: home,
      XDG_CONFIG_HOME: join(home, '.config'),
      XDG_DATA_HOME: join(home, '.local', 'share'),
      XDG_RUNTIME_DIR: process.env['XDG_RUNTIME_DIR'] ?? home, // as in `startKestova`
      KESTOVA_SERVICE_PORT: '0',
      KESTOVA_SERVICE_DATA: join(home, 'service'),
      ...environment,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  // Without `end: false`, the end of the command would also close the error output of the tests.
  command.stderr.pipe(process.stderr, { end: false })
  return command
}

/** Runs the command and waits for the line that says where Kestova is. */
async function start(environment: Record<string, string> = {}, options?: Parameters<typeof run>[1]) {
  const command = run(environment, options)
  for await (const line of createInterface({ input: command.stdout })) {
    const address = /http:\/\/127\.0\.0\.1:\d+/.exec(line)?.[0]
    if (address) return { command, line, address }
  }
  throw new Error('The command ended without an address')
}

/** Ends the command as Ctrl+C does. It must still run: nobody would hear its end otherwise. */
async function interrupt(command: ChildProcess) {
  expect(command.exitCode).toBe(null)
  command.kill('SIGINT')
  // Resolves to the exit code and the signal: `[0, null]` means that the command handled Ctrl+C
  // and ended by itself.
  return once(command, 'exit')
}

/**
 * The host is known by its command line; 0 means that none is running.
 */
const hostOf = () => [...running()].find(([, command]) => command.includes('desktop/main'))?.[0] ?? 0

test.skipIf(process.platform !== 'linux').each([
  ['Ctrl+C', (command: ChildProcess) => command.kill('SIGINT')],
  ['the sudden end of the command', (command: ChildProcess) => command.kill('SIGKILL')],
  ['the sudden end of the host', () => process.kill(hostOf(), 'SIGKILL')],
])('%s ends all programs', async (_how, end) => {
  const { command, line } = await start()
  expect(line).toMatch(/^Kestova is ready after \d+\.\d s\./)
  // Listens before the end is brought about, so that the exit cannot be missed.
  const gone = once(command, 'exit')
  end(command)
  await gone
  // After SIGKILL, the command or the host can no longer end the others; they have to notice it by
  // themselves, which may take a moment.
  await vi.waitFor(() => expect([...running().values()]).toEqual([]))
})

test.skipIf(process.platform !== 'linux')('Kestova starts at the next login, and when a link is opened', async () => {
  const { command } = await start()
  // Both paths lie in the test's home folder. In such files, `%u` stands for the link that was
  // opened.
  const files = ['.config/autostart/kestova.desktop', '.local/share/applications/kestova.desktop']
  const [atLogin, forLinks] = files.map((file) => readFileSync(join(home, file), 'utf8'))
  expect(atLogin).toMatch(/start-kestova\.sh --hidden\n/)
  expect(forLinks).toMatch(/start-kestova\.sh %u\n/)
  await interrupt(command)
})

test.skipIf(process.platform !== 'linux')('the command ends even if the browser never answers', async () => {
  const browser = join(home, 'browser')
  // This browser starts but says nothing for a minute.
  writeFileSync(browser, '#!/bin/sh\nexec sleep 60\n', { mode: 0o755 })
  const command = run({ KESTOVA_BROWSER: browser })
  for await (const line of createInterface({ input: command.stdout })) if (line.startsWith('[runtime]')) break
  expect(await interrupt(command)).toEqual([0, null])
  // Checked at once, without waiting: when the command has ended, its programs must be gone
  // already.
  expect([...running().values()]).toEqual([])
})

test.skipIf(process.platform !== 'linux')('Kestova starts and ends as usual when nobody reads its output', async () => {
  const command = run({})
  for await (const line of createInterface({ input: command.stdout })) if (line.startsWith('[runtime]')) break
  // With the reading ends closed, whatever the command prints from now on fails to be written.
  // This must not end Kestova.
  command.stdout.destroy()
  command.stderr.destroy()
  // The host prints several lines before it starts to read the keyboard, and some after that.
  await vi.waitFor(() => expect([...running().values()].join()).toContain('key-hook-process'))
  expect(hostOf()).toBeGreaterThan(0)
  expect(await interrupt(command)).toEqual([0, null])
})

test.skipIf(process.platform !== 'linux')('the log names a native package that may not be loaded', async () => {
  // This code replaces `process.dlopen`, through which Node loads native packages, and refuses one
  // of them.
  const refusal = `const load = process.dlopen
    process.dlopen = (module, path, ...flags) => {
      if (path.includes('koffi')) throw new Error('refused: ' + path)
      load(module, path, ...flags)
    }`
  // `NODE_OPTIONS` is inherited, so the code also runs in the Node processes that the command
  // starts. It is encoded because spaces would split the option.
  const environment = { KESTOVA_QA: '1', NODE_OPTIONS: `--import data:text/javascript,${encodeURIComponent(refusal)}` }
  expect(await once(run(environment), 'exit')).toEqual([1, null])
  const log = readFileSync(join(home, '.config', 'Kestova', 'kestova.log'), 'utf8')
  expect(log).toMatch(/Kestova cannot start: refused: .*koffi\.node/)
})

test.skipIf(process.platform !== 'linux')('without a display, Kestova can be used in any browser', async () => {
  // Empty values hide the display that the tests themselves may have.
  const { command, line, address } = await start({ DISPLAY: '', WAYLAND_DISPLAY: '' })
  expect(line).toContain('no display')
  expect(await (await fetch(address)).text()).toContain('<script type="module"')
  expect(await interrupt(command)).toEqual([0, null])
})

test.skipIf(process.platform !== 'linux')(
  'a second start uses the first one’s service, but never another program on its port',
  async () => {
    // The other program answers every request, so an answer alone does not show that Kestova's
    // service is there.
    const other = createServer((_, response) => response.end('"yes"')).listen(0, '127.0.0.1')
    await once(other, 'listening')
    const { port } = other.address() as AddressInfo
    mkdirSync(join(home, 'service'))
    // Names a process that is alive, this one, and a port that answers. Only what the answer says
    // can tell the command that this is not its service.
    writeFileSync(join(home, 'service', 'running'), `${process.pid} ${port}`)
    const noDisplay = { DISPLAY: '', WAYLAND_DISPLAY: '' }
    const { command, address } = await start({ ...noDisplay, KESTOVA_SERVICE_PORT: String(port) })
    other.close()
    expect(address).not.toBe(`http://127.0.0.1:${port}`)

    // Now the port belongs to a real service of Kestova, so the second start must report the same
    // address.
    const second = await start({ ...noDisplay, KESTOVA_SERVICE_PORT: new URL(address).port })
    expect(second.address).toBe(address)
    await interrupt(command)
  },
)

test.skipIf(process.platform !== 'linux')('of two starts at once, one goes on with its service', async () => {
  // Opens a server only to learn a free port, then closes it, so that both starts can ask for the
  // same number.
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  probe.close()
  const starts = [1, 2].map(() => run({ KESTOVA_SERVICE_PORT: `${port}` }))
  const ended = starts.map((command) => once(command, 'exit'))
  await Promise.race(ended)
  // Either may win, hence the sorting. The code 0 is the one that has ended; null is the one still
  // running.
  expect(starts.map(({ exitCode }) => exitCode).toSorted()).toEqual([0, null])
  expect((await fetch(`http://127.0.0.1:${port}`)).ok).toBe(true)
  for (const command of starts) command.kill('SIGINT')
  await Promise.all(ended)
})

const NOT_COPIED = new Set(['.git', '.cache', 'docs', 'node_modules', 'tests'])

/** A copy of the project whose sources can be changed, with a stand-in for npm. */
function copyProject(npm: string) {
  const project = join(home, 'project')
  const packages = join(project, 'node_modules')
  mkdirSync(packages, { recursive: true })
  // Node's own copies have slightly other times, so that everything would be built again.
  execFileSync('cp', ['-a', ...readdirSync('.').filter((name) => !NOT_COPIED.has(name)), project])
  // Each package is linked by itself into a real folder, so that a test can replace one entry
  // without touching the project's own packages.
  for (const name of readdirSync('node_modules')) symlinkSync(resolve('node_modules', name), join(packages, name))
  mkdirSync(join(home, 'bin'))
  // This npm is found only by a run whose PATH begins with the folder `bin`.
  writeFileSync(join(home, 'bin', 'npm'), npm, { mode: 0o755 })
  return project
}

test.skipIf(process.platform !== 'linux')('a build leaves the running Kestova as it is, even if it fails', async () => {
  const project = copyProject('')
  const noDisplay = { DISPLAY: '', WAYLAND_DISPLAY: '' }
  const { command, address } = await start(noDisplay, { project })
  const readPage = async (path = '/') => (await fetch(address + path)).text()
  const before = await readPage()
  // The script's file name changes with its content, so it tells the old page from the new one.
  const [script = ''] = /assets\/frame-[\w-]+\.js/.exec(before) ?? []

  appendFileSync(join(project, 'client', 'main.ts'), `console.log('[test] the new version')\n`)
  execFileSync(process.execPath, ['scripts/build.mjs'], { cwd: project })
  expect(readFileSync(join(project, 'dist', 'client', 'index.html'), 'utf8')).not.toContain(script)
  // The new build is on disk by now, but the running Kestova must go on with the old page and with
  // the script that it names.
  expect(await readPage()).toBe(before)
  // A page sent in place of a lost script would contain `<html`.
  expect(await readPage(`/${script}`)).not.toContain('<html')

  // Breaks the source, so that the next start fails at its build with code 1, again without harm
  // to the running one.
  appendFileSync(join(project, 'desktop', 'main.ts'), 'This is no code')
  expect(await once(run(noDisplay, { project }), 'exit')).toEqual([1, null])
  expect(await readPage()).toBe(before)
  await interrupt(command)
  // The running version has a folder named after the command's process, which must be gone after
  // its end.
  expect(readdirSync(join(project, 'dist', 'running'))).not.toContain(`${command.pid}`)
})

test.skipIf(process.platform !== 'linux')(
  'after an update, a start by hand replaces the running Kestova, unless its player has unsaved work',
  async () => {
    const installed = join(home, 'installed')
    const oldHost = join(home, 'old-host')
    // In place of an installation, this npm notes `alone` if the old host has ended. As long as
    // `old-host` does not exist, the path is just `/proc/`, which is there, so nothing is noted.
    const project = copyProject(`#!/bin/sh\n[ -d "/proc/$(cat '${oldHost}')" ] || echo alone > '${installed}'\n`)
    const environment = {
      KESTOVA_QA: '1',
      KESTOVA_USER_DATA: join(home, 'user-data'),
      PATH: `${join(home, 'bin')}:${process.env['PATH']}`,
    }
    /** Starts Kestova, once more or for the first time, and collects what it says. */
    function begin(...args: string[]) {
      const command = run(environment, { project, args })
      let said = ''
      command.stdout.on('data', (words) => (said += words))
      // Searches all output so far, for up to 60 seconds, and gives the first group. Each pattern
      // therefore needs a group, even if its text is not used.
      const find = (words: RegExp) => until(() => words.exec(said)?.[1], `${words}`, 60_000)
      return { command, find, ended: once(command, 'exit').then(([code]) => ({ code, said })) }
    }

    mkdirSync(environment.KESTOVA_USER_DATA)
    writeFileSync(join(environment.KESTOVA_USER_DATA, 'first-launch-reported'), '') // greetings would cover the pages
    const first = begin()
    const serviceUrl = await first.find(/Kestova is ready.*(http:\S+)/)
    const control = await first.find(/\[qa\] control (\S+)/)
    const page = await openMainPage(environment.KESTOVA_USER_DATA)
    // From here on, the npm above can tell whether the old host still runs.
    writeFileSync(oldHost, `${hostOf()}`)

    // The changed source makes the next start an update, and the changed lock below calls for an
    // installation.
    appendFileSync(join(project, 'desktop', 'main.ts'), `console.log('[test] the new version')\n`)
    const lock = join(project, 'node_modules', '.installed-lock')
    // Writing without removing it first would go through the link and change the project's own
    // file.
    rmSync(lock) // a link to the real one
    writeFileSync(lock, 'of the old version')
    await signIn({
      page,
      serviceUrl,
      seen: (find) => until(async () => find((await (await fetch(`${control}/view`)).json()) as TestView), 'the host'),
      // A start with a link only hands the link over. It must not replace the running Kestova,
      // whose page is used further on.
      startAgain: async (link) => (await begin(link ?? '').ended).code,
    })
    await page.goto('http://kestova.localhost/playlists/create')
    // A playlist that is not saved is the unsaved work about which the player is asked.
    await page.getByRole('textbox', { name: 'Name' }).fill('Half made')
    const question = page.getByRole('dialog', { name: 'Discard this playlist?' })

    const refused = begin()
    // The player keeps the work, so the new start has to give up with code 1, and before it
    // installs anything.
    await question.getByRole('button', { name: 'Keep editing' }).click()
    expect(await refused.ended).toMatchObject({ code: 1, said: expect.stringContaining('ends now') })
    expect(existsSync(installed)).toBe(false)

    const second = begin()
    await question.getByRole('button', { name: 'Discard' }).click()
    // After Discard, the old Kestova ends in an orderly way, with code 0, and the new version
    // takes its place.
    expect(await first.ended).toMatchObject({ code: 0 })
    await second.find(/(\[test\] the new version)/)
    await second.find(/(Kestova is ready)/)
    // Shows that the installation waited until the old host was gone.
    expect(readFileSync(installed, 'utf8')).toBe('alone\n')

    // Nothing has changed since the last start, so one more finds Kestova up to date and leaves it
    // running.
    expect(await begin().ended).toMatchObject({ code: 0, said: expect.stringContaining('running already') })
    second.command.kill('SIGINT')
    await second.ended
  },
)
