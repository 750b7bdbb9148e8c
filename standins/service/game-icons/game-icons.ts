import { createHash, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { nameKeyOf } from '../../../shared/game-title.ts'
import type { Store } from '../data/store.ts'
import { isSameGame } from '../games/catalogue.ts'
import type { Game } from '../games/records.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { isSample, type Files } from '../media/files.ts'
import type { Player } from '../people/records.ts'
import type { GameIcon } from './records.ts'
import { sampleGameIcons } from './samples.ts'

interface Offer {
  gameName: string
  executable: string | null
  /** The picture as the player's computer has extracted it. Others have the same one, byte by byte. */
  sent: Buffer
  /** Makes the picture that others may see. */
  draw: () => Promise<Buffer>
}

const digestOf = (picture: Buffer) => createHash('sha256').update(picture).digest('hex')

/** The icons that players' computers have extracted from their games, and what staff have decided about them. */
export function createGameIcons({ store, files, now }: { store: Store; files: Files; now: () => number }) {
  const icons = store.table<GameIcon>('game-icons', ({ gameProcessIconId }) => gameProcessIconId, sampleGameIcons)
  /** Pictures that no game may have. They stay blocked even if staff allow new uploads for their game. */
  const blocked = store.table<{ digest: string }>('blocked-game-icons', ({ digest }) => digest)

  const iconNamed = (name: string) => icons.find(({ displayName }) => nameKeyOf(displayName) === nameKeyOf(name))

  function iconWith(id: string) {
    const icon = icons.get(id)
    if (!icon) throw notFound('icon')
    return icon
  }

  async function keepPicture(png: Buffer) {
    const file = `game-icons/${digestOf(png)}.png`
    await files.save(file, png)
    return { file, isDrawn: true }
  }

  /** The first picture that is sent becomes the game's icon. Later ones are only counted if they are the same. */
  async function offer(player: Player, offered: Offer): Promise<'ACCEPTED' | 'AGREED' | 'HAS_ICON' | 'REFUSED'> {
    const { gameName, executable, sent, draw } = offered
    const digest = digestOf(sent)
    const icon = iconNamed(gameName)
    if (icon?.status === 'REJECTED' || blocked.get(digest)) return 'REFUSED'
    if (icon) {
      if (icon.digest !== digest) return 'HAS_ICON'
      const agreedByIds = new Set([...icon.agreedByIds, player.userId])
      agreedByIds.delete(icon.submittedById)
      icons.change(icon.gameProcessIconId, { agreedByIds: [...agreedByIds] })
      return 'AGREED'
    }
    const picture = await keepPicture(await draw())
    if (iconNamed(gameName)) return offer(player, offered) // another player was quicker
    icons.put({
      ...picture,
      digest,
      gameProcessIconId: randomUUID(),
      displayName: gameName,
      executable,
      status: 'ACTIVE',
      submittedById: player.userId,
      agreedByIds: [],
      createdAt: new Date(now()).toISOString(),
      linkedExternalGameId: null,
    })
    return 'ACCEPTED'
  }

  return {
    /** Newest first. */
    all: (status: string | null) =>
      icons
        .filter((icon) => !status || icon.status === status)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),

    /**
     * The address of a game's icon: one that staff have linked to the game, otherwise one that players have sent for
     * its name.
     */
    pictureOf(name: string, game?: Game): string | undefined {
      const linked = ({ linkedExternalGameId: id }: GameIcon) => !!id && !!game && isSameGame(id, game.externalGameId)
      const shown = icons.filter(({ status }) => status !== 'REJECTED')
      const icon = shown.find(linked) ?? shown.find(({ displayName }) => nameKeyOf(displayName) === nameKeyOf(name))
      return icon && files.address(icon.file)
    },

    offer,

    change(id: string, change: Partial<Pick<GameIcon, 'status' | 'linkedExternalGameId'>>) {
      const { status } = iconWith(id)
      if (change.status && status === 'REJECTED') throw new Refusal(409, 'REJECTED', 'This icon was rejected')
      icons.change(id, change)
    },

    /** Removes the picture from all games, and refuses new pictures for this game. */
    reject(id: string) {
      const { digest } = iconWith(id)
      blocked.put({ digest })
      icons.remove((icon) => icon.digest === digest && icon.gameProcessIconId !== id)
      icons.change(id, { status: 'REJECTED' })
    },

    /** Allows new pictures again. The next one that is sent becomes the game's icon. */
    reopen(id: string) {
      if (iconWith(id).status !== 'REJECTED') throw new Refusal(409, 'NOT_REJECTED', 'This game is open to uploads')
      icons.remove((icon) => icon.gameProcessIconId === id)
    },

    /** Sets a picture that staff have chosen. Players can't replace it. */
    async replace(id: string, png: Buffer) {
      iconWith(id)
      icons.change(id, { ...(await keepPicture(png)), digest: digestOf(png), status: 'LOCKED', agreedByIds: [] })
    },

    /** The icons that earlier versions have stored as they were sent, and that players still see. */
    notDrawn: () => icons.filter(({ isDrawn, file, status }) => !isDrawn && !isSample(file) && status !== 'REJECTED'),
    async redraw({ gameProcessIconId, file }: GameIcon, draw: (sent: Buffer) => Promise<Buffer>) {
      const picture = await keepPicture(await draw(await readFile(files.pathOf(file))))
      // Staff may have set another picture meanwhile.
      if (icons.get(gameProcessIconId)?.file === file) icons.change(gameProcessIconId, picture)
      if (!icons.find((icon) => icon.file === file)) await files.remove(file)
    },
  }
}
