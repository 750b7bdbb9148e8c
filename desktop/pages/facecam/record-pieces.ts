interface Piece {
  /** Epoch milliseconds. */
  startedAtMs: number
  durationMs: number
  data: Uint8Array
}

interface PieceListeners {
  pieceMs: number
  onStarted(): void
  onPiece(piece: Piece): void
  onFailed(error: unknown): void
}

/** The lightest first, for a game needs the machine: the second costs three times as much, VP8 even five times. */
const FORMATS = ['video/webm;codecs=h264,opus', 'video/webm;codecs=vp9,opus']
const BITS_PER_SECOND = 2_000_000

/** Records a camera without a gap, in films that each play by themselves. */
export function recordPieces(stream: MediaStream, listeners: PieceListeners): { flush(): void } {
  const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format)) ?? ''
  let endCurrent: (() => void) | undefined
  let next: ReturnType<typeof setTimeout> | undefined

  function begin() {
    clearTimeout(next)
    next = setTimeout(beginOrFail, listeners.pieceMs)
    // A microphone that was pulled out must not take the camera with it.
    const live = stream.getTracks().filter(({ readyState }) => readyState === 'live')
    const recorder = new MediaRecorder(new MediaStream(live), { mimeType, videoBitsPerSecond: BITS_PER_SECOND })
    const startedAtMs = Date.now()
    const endBefore = endCurrent ?? listeners.onStarted
    let durationMs = 0
    endCurrent = () => {
      durationMs = Date.now() - startedAtMs
      if (recorder.state !== 'inactive') recorder.stop()
    }
    recorder.addEventListener('start', endBefore)
    recorder.addEventListener('error', (event) => listeners.onFailed((event as ErrorEvent).error))
    recorder.addEventListener('dataavailable', async ({ data }) => {
      const bytes = new Uint8Array(await data.arrayBuffer())
      if (bytes.length > 0) listeners.onPiece({ startedAtMs, durationMs, data: bytes })
    })
    recorder.start()
  }

  function beginOrFail() {
    try {
      begin()
    } catch (error) {
      listeners.onFailed(error)
    }
  }

  beginOrFail()
  return { flush: beginOrFail }
}
