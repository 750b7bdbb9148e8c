/** A Windows program that consists of nothing but its icons. */
export function programWithIcons(icons: readonly { side: number; png?: Buffer }[]): Buffer {
  // The address of the resource section. Data entries carry it on top of their offset, which makes
  // the reader subtract it again.
  const ADDRESS = 0x1000
  const HEADER_BYTES = 512
  const pictures = icons.map(({ side, png }) => png ?? bitmap(side))
  const group = Buffer.alloc(6 + icons.length * 14)
  group.writeUInt16LE(icons.length, 4)
  for (const [index, { side }] of icons.entries()) {
    const at = 6 + index * 14
    // A side of 256 becomes 0, as the format wants it.
    group[at] = side % 256
    group.writeUInt16LE(32, at + 6)
    // Ids start at 1 and have to match those of the icon folder below, through which a picture is
    // found.
    group.writeUInt16LE(index + 1, at + 12)
  }

  // Folders first, then the entries that lead to data, then the data.
  const iconFolder = 16 + 2 * 8
  // Each offset builds on the one before. For one icon the folders start at 32 and 56, the data
  // entries at 80 and the data at 80 + 2 * 16 = 112.
  const groupFolder = iconFolder + 16 + icons.length * 8
  const leaves = groupFolder + 16 + 8
  const data = [...pictures, group]
  let position = leaves + data.length * 16
  const leafEntries = data.map((bytes) => {
    const entry = Buffer.alloc(16)
    entry.writeUInt32LE(ADDRESS + position, 0)
    entry.writeUInt32LE(bytes.length, 4)
    position += bytes.length
    return entry
  })
  // The parts must stand in the order in which the offsets above were counted.
  const resources = Buffer.concat([
    directory([
      [3, iconFolder + 0x8000_0000],
      [14, groupFolder + 0x8000_0000],
    ]),
    directory(pictures.map((_, index) => [index + 1, leaves + index * 16])),
    directory([[1, leaves + pictures.length * 16]]),
    ...leafEntries,
    ...data,
  ])

  const header = Buffer.alloc(HEADER_BYTES)
  const start = 64
  header.write('MZ', 0, 'latin1')
  header.writeUInt32LE(start, 60)
  header.write('PE\0\0', start, 'latin1')
  header.writeUInt16LE(1, start + 6)
  // The size of the optional header, which puts the section table at 64 + 24 + 240 = 328, well
  // within the 512 bytes.
  header.writeUInt16LE(240, start + 20)
  const optional = start + 24
  header.writeUInt16LE(0x20b, optional)
  header.writeUInt32LE(ADDRESS, optional + 112 + 16)
  const section = optional + 240
  for (const [field, value] of [
    [8, resources.length],
    [12, ADDRESS],
    [16, resources.length],
    [20, HEADER_BYTES],
  ] as const)
    header.writeUInt32LE(value, section + field)
  // The resources begin right after the header, where field 20 of the section says they are.
  return Buffer.concat([header, resources])
}

function directory(entries: readonly (readonly [id: number, target: number])[]) {
  const bytes = Buffer.alloc(16 + entries.length * 8)
  // Only the count of entries with ids is set; the one for names, at 12, stays 0.
  bytes.writeUInt16LE(entries.length, 14)
  for (const [index, [id, target]] of entries.entries()) {
    bytes.writeUInt32LE(id, 16 + index * 8)
    bytes.writeUInt32LE(target, 20 + index * 8)
  }
  return bytes
}

/** Blue holds the row as stored, counted from the bottom. */
function bitmap(side: number) {
  const header = Buffer.alloc(40)
  header.writeUInt32LE(40, 0)
  header.writeInt32LE(side, 4)
  // Doubled as if a mask followed, though none is written.
  header.writeInt32LE(side * 2, 8)
  header.writeUInt16LE(32, 14)
  // With a side of 2 the stored rows hold 0 and 1, so an upright picture starts with 1.
  const rows = Array.from({ length: side }, (_, row) => Buffer.alloc(side * 4, Buffer.from([row, 2, 3, 255])))
  return Buffer.concat([header, ...rows])
}
