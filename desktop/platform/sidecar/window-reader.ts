// Runs as a process of its own: answers questions about the windows on the desktop and takes still pictures of them.
import { createMediaTools } from '../../media/tool/media-tools.ts'
import { openDesktop } from '../../runtime/windows/desktop.ts'
import type { SidecarReply, SidecarRequest } from '../sidecar-protocol.ts'
import { followHost } from '../sidecar-process.ts'
import { createWindowAnswers } from './window-answers.ts'

const { windows: desktop } = await openDesktop()
const [userData = ''] = process.argv.slice(2)
const answer = createWindowAnswers({ desktop, findMediaTools: createMediaTools({ userData }).find })
const reply = (message: SidecarReply) => process.stdout.write(`${JSON.stringify(message)}\n`)

followHost((line) => {
  let request: SidecarRequest
  try {
    request = JSON.parse(line) as SidecarRequest
  } catch {
    return console.error(`unreadable request: ${line}`)
  }
  void answer(request).then(
    (result) => reply({ id: request.id, ...result }),
    (error: Error) => reply({ id: request.id, type: 'error', message: error.message }),
  )
})
