import { release, version } from 'node:os'
import type { RecordingMeans } from '../platform/recorder/local-recorder.ts'
import type { DesktopRuntime } from '../runtime/runtime.ts'
import { readElevation } from '../shell/start/elevation.ts'

/**
 * Logs one line for each recording, with the system, browser, media tool and encoder that it uses: most troubles come
 * from those.
 */
export const createRecordingLog =
  ({ browserProduct }: Pick<DesktopRuntime, 'browserProduct'>) =>
  async ({ mediaTool, way, encoder, sounds }: RecordingMeans) => {
    const means = {
      system: `${version()} ${release()}`,
      rights: await readElevation(),
      browser: browserProduct() ?? 'none',
      'media tool': mediaTool,
      picture: way,
      encoder,
      sounds: sounds.join(' + ') || 'none',
    }
    console.log(
      `[recorder] means: ${Object.entries(means)
        .map((each) => each.join(' '))
        .join(', ')}`,
    )
  }
