// The other end of the capture sidecar's protocol: answers by rule, so that a test can ask for any behaviour.
import { createInterface } from 'node:readline'

const tell = (message) => process.stdout.write(`${JSON.stringify(message)}\n`)
const answers = {
  foreground: {
    type: 'foreground',
    processName: 'game.exe',
    hwnd: 0,
    processPath: '',
    clientWidth: 'a',
  },
  'window-alive': { type: 'windowalive' },
  'game-window': { type: 'error', message: 'no such window' },
}

createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, cmd, ...fields } = JSON.parse(line)
  if (cmd === 'restore-focus') process.exit(3)
  if (cmd === 'capture') return // never answers
  process.stdout.write('not json\n')
  tell({ id: 'c999', type: 'foreground' })
  tell({ id, title: JSON.stringify(fields), ...answers[cmd] })
})
