import { existsSync } from 'node:fs'

const devices = { nvidia: '/dev/nvidia0', amd: '/dev/dri', intel: '/dev/dri' }

export type GraphicsCard = keyof typeof devices

/** Whether this machine may have such a card. Windows shows none as a file: only a try of its encoder tells. */
export const mayHaveCard: (card: GraphicsCard) => boolean =
  process.platform === 'win32' ? () => true : (card) => existsSync(devices[card])
