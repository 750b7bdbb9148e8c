export const twitchChannelLink = (login: string) => `https://www.twitch.tv/${encodeURIComponent(login)}`

/** Twitch leaves the size of a live picture to whoever shows it. */
export const twitchPicture = (thumbnailUrl: string | null) =>
  thumbnailUrl?.replace('{width}', '640').replace('{height}', '360')
