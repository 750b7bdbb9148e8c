import { readFilm } from './film-bytes.ts'
import { matroskaDuration } from './matroska.ts'
import { filmLength, mp4Duration } from './mp4-boxes.ts'
import { fragmentsDuration } from './mp4-fragments.ts'

/** A clip's length in seconds as its file tells it, whatever the name ends with; nothing when it does not. */
export const readDuration = (path: string): Promise<number | undefined> =>
  readFilm(
    path,
    async (film) =>
      (await mp4Duration(film)) ?? filmLength((await matroskaDuration(film)) ?? (await fragmentsDuration(film))),
  )
