// Becomes `chrome.exe` on Wine, which has no browser: joins the program's debugging pipe to this machine's Chromium, which
// `browser.ts` starts with the same arguments.
const { connect, Socket } = require('node:net')

const args = process.argv.slice(2)

// Edge starts itself anew when Windows has put a compatibility layer around it, and each browser does when it has
// administrator rights. The pipe is lost then; these arguments keep them from it.
const staying = ['--edge-skip-compat-layer-relaunch', '--do-not-de-elevate']
if (!staying.every((argument) => args.includes(argument))) process.exit()

const browser = connect(Number(process.env.KESTOVA_TEST_BROWSER_PORT), '127.0.0.1', () => {
  browser.write(`${JSON.stringify(args)}\0`)
  if (!args.includes('--remote-debugging-pipe')) return
  const fromProgram = new Socket({ fd: 3, readable: true, writable: false })
  const toProgram = new Socket({ fd: 4, readable: false, writable: true })
  fromProgram.on('error', () => {}).on('close', () => process.exit())
  toProgram.on('error', () => {})
  fromProgram.pipe(browser)
  browser.pipe(toProgram)
})
browser.on('error', () => {}).on('close', () => process.exit())
