/** A symmetric face of squares, made from a player's name, for players without a picture. */
export function avatarFace(name: string) {
  const seed = [...name].reduce((sum, letter) => Math.imul(sum, 33) ^ (letter.codePointAt(0) ?? 0), 5381)
  const isFilled = (x: number, y: number) => (Math.abs(Math.imul(seed, 7 + x * 13 + y * 31)) >> 7) % 5 < 3

  const cells: string[] = []
  for (let y = 0; y < 6; y++) {
    for (let x = 0; x < 3; x++) {
      if (isFilled(x, y)) cells.push(`M${x + 1} ${y + 1}h1v1h-1zM${6 - x} ${y + 1}h1v1h-1z`)
    }
  }
  const hue = Math.abs(seed) % 360
  return { path: cells.join(''), back: `hsl(${hue} 60% 20%)`, front: `hsl(${hue} 85% 68%)` }
}
