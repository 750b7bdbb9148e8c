/** Starts one service. A failure is logged and leaves it absent; whatever comes after it still starts. */
export async function startService<T>(failure: string, start: () => T | Promise<T>): Promise<T | undefined> {
  try {
    return await start()
  } catch (error) {
    console.warn(failure, error)
    return undefined
  }
}
