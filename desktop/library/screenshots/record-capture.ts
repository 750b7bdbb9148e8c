/*
 * Turns a picture of the screen into a stored screenshot and settles which game it belongs to. A
 * name chosen earlier for the program wins, then the overlay's name, then what the window
 * suggests. Once the index has stored file and record, the library is told, and only then is the
 * canonical name looked up, which may rename the record later.
 */
import { defined } from '../../../shared/defined.ts'
import type { ScreenshotRecord } from '../../../shared/records/library.ts'
import type { LibraryCore } from '../library-core.ts'
import type { ScreenshotIndex } from './screenshot-index.ts'

/** A picture of the screen, as whoever took it hands it over. */
export interface CapturedPicture {
  pngBase64: string
  processName?: string
  processPath?: string
  windowTitle?: string
  isGame?: boolean
  /** The game that the platform's overlay runs in, and its executable. */
  overlayGameName?: string
  overlayGamePath?: string
}

/** Pictures of the desktop itself belong to no game. */
const NO_GAME = 'Desktop'

function programOf({ overlayGameName, overlayGamePath, isGame, processPath, processName }: CapturedPicture) {
  // Once the overlay names a game, processPath and processName are ignored, even if
  // overlayGamePath is missing. The program is then undefined, so no earlier choice is looked up.
  if (overlayGameName?.trim()) return overlayGamePath || undefined
  return isGame ? processPath || processName || undefined : undefined
}

/** Stores a new screenshot under the name of its game. */
export function createRecordCapture(
  { changed, games, now }: Pick<LibraryCore, 'changed' | 'games' | 'now'>,
  index: ScreenshotIndex,
  folder: () => string,
  onRecorded: (screenshot: ScreenshotRecord) => void,
) {
  async function correctName(id: string, game: string) {
    const name = await games.canonicalName(game)
    // suggestGame refuses if the player has picked a game during the lookup, and then nothing is
    // announced.
    if (name !== game && (await index.suggestGame(id, name))) changed()
  }

  return async function recordCapture(picture: CapturedPicture): Promise<ScreenshotRecord | undefined> {
    const { pngBase64, processName = '', windowTitle = '', isGame = false, overlayGameName } = picture
    const program = programOf(picture)
    const picked = program && games.chosenFor(program)
    const game = picked || overlayGameName?.trim() || games.nameOfWindow({ processName, title: windowTitle, isGame })
    const screenshot = await index.save(
      defined({
        pngBase64,
        game,
        folder: folder(),
        capturedAt: new Date(now()),
        processName,
        windowTitle,
        program,
        gamePicked: Boolean(picked),
      }),
    )
    if (!screenshot) return undefined
    changed()
    onRecorded(screenshot)
    // Not awaited: the caller gets the screenshot under its first name, and a failed lookup costs
    // only the better name.
    if (!picked && game !== NO_GAME)
      correctName(screenshot.id, game).catch((error: unknown) =>
        console.warn('[media] the name of a screenshot’s game could not be looked up', error),
      )
    return screenshot
  }
}
