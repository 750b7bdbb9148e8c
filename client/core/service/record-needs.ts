// What no screen can do without, of the records that several topics read; see `Needs`.

export const PERSON = { userId: '', displayName: '' } as const
export const GAME = { externalGameId: '', name: '' } as const
export const POST = { postId: '', author: PERSON, media: [] } as const
export const PLAYLIST = { playlistId: '', title: '', user: PERSON } as const
export const RATING = { ratingId: '', rating: 0, user: PERSON } as const
export const REVIEW = { rating: RATING } as const
