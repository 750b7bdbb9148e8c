/*
 * Finds the icon of a Windows program by reading the file's own tables, without help from the
 * system. `readIcon` opens the file, `readResources` follows the headers to the one section that
 * holds the resources, and `bestIcon` looks up the icon group there and tries its pictures from
 * the best downwards. Offsets inside the resources count from the first byte of that section's
 * data, whereas the places of the pictures are given as addresses. What does not fit the format
 * ends in undefined, while errors of reading reach the caller.
 */
import { open, type FileHandle } from 'node:fs/promises'

const HEADER_BYTES = 4_096
/**
 * Together with the next limit this bounds how much memory numbers taken from the file can claim.
 */
const MAX_HEADER_OFFSET = 1024 * 1024
const MAX_SECTION_BYTES = 64 * 1024 * 1024
const WIDE_ADDRESSES = 0x20b
const SECTION_HEADER_BYTES = 40
const ICON = 3
const ICON_GROUP = 14
const MAX_DEPTH = 4
/**
 * The top bit of a 32-bit field is a flag: in an id it marks a name, in a target it marks a
 * folder. `OFFSET` masks it away.
 */
const IS_FOLDER = 0x8000_0000
const OFFSET = 0x7fff_ffff

export const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])

export type ExecutableIcon =
  | { kind: 'png'; width: number; bytes: Buffer }
  /** Four bytes a pixel, top row first. */
  | { kind: 'bgra'; width: number; height: number; pixels: Buffer }

/** The resources of a Windows program: folders within folders, with data at their ends. */
interface ResourceSection {
  bytes: Buffer
  /** The address at which the program finds the first byte. */
  address: number
}

interface DirectoryEntry {
  /** Undefined when the entry has a name instead. */
  id: number | undefined
  isFolder: boolean
  offset: number
}

/** Undefined when there is no room for a folder at the offset. */
function directoryEntries(bytes: Buffer, offset: number): DirectoryEntry[] | undefined {
  if (offset + 16 > bytes.length) return undefined
  // Entries with names and entries with ids are counted separately but stand in one list, 8 bytes
  // each, after the 16 bytes of the folder's head.
  const count = bytes.readUInt16LE(offset + 12) + bytes.readUInt16LE(offset + 14)
  const entries: DirectoryEntry[] = []
  // A count that promises more than the buffer holds yields just the entries that fit.
  for (let at = offset + 16; entries.length < count && at + 8 <= bytes.length; at += 8) {
    const [id, target] = [bytes.readUInt32LE(at), bytes.readUInt32LE(at + 4)]
    entries.push({
      id: id < IS_FOLDER ? id & 0xffff : undefined,
      isFolder: target >= IS_FOLDER,
      offset: target & OFFSET,
    })
  }
  return entries
}

/** The data behind an entry; of each folder on the way the first entry counts. */
function resourceData(section: ResourceSection, entry: DirectoryEntry | undefined): Buffer | undefined {
  const { bytes, address } = section
  let leaf = entry
  // The limit ends the walk if folders point back at each other; what is still a folder then is
  // turned down below.
  for (let depth = 0; leaf?.isFolder && depth < MAX_DEPTH; depth += 1) leaf = directoryEntries(bytes, leaf.offset)?.[0]
  if (!leaf || leaf.isFolder || leaf.offset + 8 > bytes.length) return undefined
  // The entry gives an address, not an offset: with a section at 0x1000, the address 0x1070 means
  // byte 112. Data before the section gives a negative start.
  const start = bytes.readUInt32LE(leaf.offset) - address
  const end = start + bytes.readUInt32LE(leaf.offset + 4)
  return start >= 0 && end <= bytes.length ? bytes.subarray(start, end) : undefined
}

async function readAt(file: FileHandle, position: number, length: number) {
  // The file may end early, so the buffer is cut to what was read and its length can be used for
  // checks.
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
  return buffer.subarray(0, bytesRead)
}

/** Undefined for whatever is no Windows program, or has no resources. */
async function readResources(file: FileHandle): Promise<ResourceSection | undefined> {
  let header = await readAt(file, 0, HEADER_BYTES)
  if (header.length < 64 || header.toString('latin1', 0, 2) !== 'MZ') return undefined
  const start = header.readUInt32LE(60)
  // Reads again so that 4,096 bytes follow the start of the PE header: for a start of 64 that
  // makes 4,160 bytes. A start beyond the limit is not followed, and the next check then gives up.
  if (start + HEADER_BYTES > header.length && start < MAX_HEADER_OFFSET)
    header = await readAt(file, 0, start + HEADER_BYTES)
  if (start + 26 > header.length || header.toString('latin1', start, start + 4) !== 'PE\0\0') return undefined

  const sections = header.readUInt16LE(start + 6)
  const optional = start + 24
  // The wide header keeps larger fields before its list of directories, which therefore begins 16
  // bytes later. The resources are the third directory, at 2 * 8 = 16 bytes into the list.
  const directories = optional + (header.readUInt16LE(optional) === WIDE_ADDRESSES ? 112 : 96)
  if (directories + 20 > header.length) return undefined
  const address = header.readUInt32LE(directories + 16)
  if (address === 0) return undefined

  // The section table follows the optional header, whose size the file states itself.
  const firstSection = optional + header.readUInt16LE(start + 20)
  for (let index = 0; index < sections; index += 1) {
    const at = firstSection + index * SECTION_HEADER_BYTES
    if (at + SECTION_HEADER_BYTES > header.length) return undefined
    const [virtualSize, virtualAddress, rawSize, position] = [8, 12, 16, 20].map((field) =>
      header.readUInt32LE(at + field),
    ) as [number, number, number, number]
    // Either size can be the larger one, so the address is looked for within the greater of the
    // two.
    if (address < virtualAddress || address >= virtualAddress + Math.max(virtualSize, rawSize)) continue
    if (rawSize > MAX_SECTION_BYTES) return undefined
    const section = await readAt(file, position, rawSize)
    // Cuts off what precedes the resources, so that byte 0 is the root folder and belongs to
    // `address`; `resourceData` relies on both.
    return { bytes: section.subarray(address - virtualAddress), address }
  }
  return undefined
}

/** A picture of the older kind: its rows stand upside down, below a header that counts a mask as half of its height. */
function readBitmap(data: Buffer): ExecutableIcon | undefined {
  if (data.length < 40 || data.readUInt16LE(14) !== 32) return undefined
  const headerBytes = data.readUInt32LE(0)
  const width = data.readInt32LE(4)
  // A picture of 32 by 32 states a height of 64. An odd height leaves a fraction, which cannot
  // equal the width and is refused.
  const height = Math.abs(data.readInt32LE(8)) / 2
  const rowBytes = width * 4
  // Only the colour rows have to be there in full; the mask is not read.
  if (width <= 0 || width !== height || headerBytes + rowBytes * height > data.length) return undefined
  const rows = Array.from({ length: height }, (_, row) => {
    // With 2 by 2 pixels and a header of 40 bytes, the top row starts at 40 + 1 * 8 = 48 and the
    // bottom row at 40.
    const start = headerBytes + (height - 1 - row) * rowBytes
    return data.subarray(start, start + rowBytes)
  })
  return { kind: 'bgra', width, height, pixels: Buffer.concat(rows) }
}

function readPicture(data: Buffer): ExecutableIcon | undefined {
  const isPng = data.length >= 24 && data.subarray(0, 8).equals(PNG_SIGNATURE)
  // The width of a PNG stands at byte 16, high byte first. `Buffer.from` copies the picture, so
  // the result does not keep the whole section in memory.
  return isPng ? { kind: 'png', width: data.readUInt32BE(16), bytes: Buffer.from(data) } : readBitmap(data)
}

function bestIcon(section: ResourceSection): ExecutableIcon | undefined {
  const kinds = directoryEntries(section.bytes, 0)
  const folderOf = (id: number) => {
    const folder = kinds?.find((entry) => entry.id === id && entry.isFolder)
    return folder ? directoryEntries(section.bytes, folder.offset) : undefined
  }
  const icons = folderOf(ICON)
  const group = resourceData(section, folderOf(ICON_GROUP)?.[0])
  if (!icons || !group || group.length < 6) return undefined

  // The group has a head of 6 bytes and 14 bytes for each member; a stated count beyond that room
  // is lowered.
  const count = Math.min(group.readUInt16LE(4), Math.floor((group.length - 6) / 14))
  const members = Array.from({ length: count }, (_, index) => {
    const at = 6 + index * 14
    // One byte cannot hold 256, so the format writes 0 for it.
    return { width: group[at] || 256, bits: group.readUInt16LE(at + 6), id: group.readUInt16LE(at + 12) }
  })
  // Widest first, then the most bits. A member without data or in a form that `readPicture` does
  // not know gives way to the next.
  for (const { id } of members.toSorted((a, b) => b.width - a.width || b.bits - a.bits)) {
    const data = resourceData(
      section,
      icons.find((entry) => entry.id === id),
    )
    const picture = data && readPicture(data)
    if (picture) return picture
  }
  return undefined
}

/** The best icon of a Windows program. Fails only when the file cannot be read. */
export async function readIcon(path: string): Promise<ExecutableIcon | undefined> {
  const file = await open(path)
  try {
    const section = await readResources(file)
    return section && bestIcon(section)
  } finally {
    await file.close()
  }
}
