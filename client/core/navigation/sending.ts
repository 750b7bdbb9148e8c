import { getBridge } from '../build.ts'

let running = 0

function change(by: 1 | -1) {
  running += by
  void getBridge()?.windowControls.setPosting(running > 0)
}

/** For posts on their way: before Kestova ends, it asks about them. */
export async function whileSending<Result>(sending: Promise<Result>): Promise<Result> {
  change(1)
  try {
    return await sending
  } finally {
    change(-1)
  }
}
