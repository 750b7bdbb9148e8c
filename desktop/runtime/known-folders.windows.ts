import koffi from 'koffi'

const FOLDERS = {
  videos: '18989b1d-99b5-455b-841c-ab7c74e4ddfc',
  pictures: '33e28130-4e1e-4676-835a-98395c3bc3bb',
  downloads: '374de290-123f-4565-9164-39c4925e467b',
  documents: 'fdd39ad0-238f-46af-adb4-6c85480369c7',
} as const

/** Otherwise, Windows doesn't tell a folder whose drive is away. */
const EVEN_IF_AWAY = 0x4000

const getPath = koffi
  .load('shell32.dll')
  .func('int32_t SHGetKnownFolderPath(void* folder, uint32_t flags, intptr_t user, _Out_ void** path)')
const free = koffi.load('ole32.dll').func('void CoTaskMemFree(void* memory)')

/** The first three parts are numbers, whose lowest byte comes first; the rest are bytes as they are written. */
function bytesOf(id: string) {
  const [first = '', second = '', third = '', ...rest] = id.split('-')
  const numbers = [first, second, third].map((part) => Buffer.from(part, 'hex').toReversed())
  return Buffer.concat([...numbers, Buffer.from(rest.join(''), 'hex')])
}

/** Where the player has this folder, who may have moved it to another drive. */
export function findKnownFolder(
  name: keyof typeof FOLDERS,
  { evenIfAway }: { evenIfAway: boolean },
): string | undefined {
  const path = [null]
  const isKnown = getPath(bytesOf(FOLDERS[name]), evenIfAway ? EVEN_IF_AWAY : 0, 0, path) === 0
  try {
    return isKnown ? (koffi.decode(path[0], 'char16_t', -1) as string) : undefined
  } finally {
    free(path[0])
  }
}
