let running = 0

/** For what players send away and would miss: before Kestova ends, it asks about that. */
export async function whileSending<Result>(sending: Promise<Result>): Promise<Result> {
  running += 1
  try {
    return await sending
  } finally {
    running -= 1
  }
}

export const isSending = () => running > 0
