const site = (path: string) => `https://www.twitch.tv/${path}`

export const channelAddress = (login: string) => site(encodeURIComponent(login))

/** Twitch can only be embedded by pages that tell their address. */
export const chatAddress = (login: string) =>
  `${site(`embed/${encodeURIComponent(login)}/chat`)}?parent=${encodeURIComponent(location.hostname)}&darkpopout`

export function clipPlayerAddress(clip: string) {
  const query = new URLSearchParams({ clip, parent: location.hostname, autoplay: 'true' })
  return `https://clips.twitch.tv/embed?${query}`
}
