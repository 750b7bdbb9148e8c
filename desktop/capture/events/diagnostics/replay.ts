import { createGepReplay, parseGepRecording, type GepReplay } from '../../../platform/recorded-match.ts'

interface ReplayRequest {
  file: string | undefined
  isPackaged: boolean
  isStagingChannel: () => boolean
  readFile: (path: string) => string
}

/** A recorded match in place of the platform's events, when this start asks for one. */
export function openGepReplay({ file, isPackaged, isStagingChannel, readFile }: ReplayRequest): GepReplay | undefined {
  if (!file) return undefined
  // Checked before the file is touched. A development build never asks for the channel.
  if (isPackaged && !isStagingChannel()) {
    console.warn('[gep] KESTOVA_GEP_REPLAY is ignored in a production build')
    return undefined
  }
  try {
    const replay = createGepReplay(parseGepRecording(readFile(file)))
    console.log(`[gep] replaying ${file} in place of the GEP package`)
    return replay
  } catch (error) {
    console.warn(`[gep] could not open the replay ${file}`, error)
    return undefined
  }
}
