import type { DiscordChannel } from '../api/publishing-api.ts'

export const channelOptions = (channels: readonly DiscordChannel[]) =>
  channels.map(({ id, name, category }) => ({ value: id, label: `#${name}`, group: category ?? undefined }))

/** The channels in which the bot may write. The chosen one comes first if the bot may not write there any more. */
export function welcomeChannels(channels: readonly DiscordChannel[], chosenId: string | null): DiscordChannel[] {
  const postable = channels.filter((channel) => channel.postable)
  if (!chosenId || postable.some(({ id }) => id === chosenId)) return postable
  const chosen = channels.find(({ id }) => id === chosenId)
  return [chosen ?? { id: chosenId, name: chosenId, category: null, postable: false }, ...postable]
}
