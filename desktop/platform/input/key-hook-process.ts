// Runs as a process of its own: reports each press of a key or mouse button.
import { uIOhook } from 'uiohook-napi'
import { reportKeys } from './key-reports.ts'

const report = reportKeys()
uIOhook.on('keydown', report.keyDown)
uIOhook.on('keyup', ({ keycode }) => report.keyUp(keycode))
uIOhook.on('mousedown', (press) => report.mouseDown({ ...press, button: Number(press.button) }))
uIOhook.start()
report.ready()
