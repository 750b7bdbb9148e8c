/** What a client must know to sign in here. It reads it from `/kestova-config.json`. */
export const CLIENT_ID = 'kestovaLocalPublicClient00000001'
export const AUDIENCE = 'https://api.kestova.localhost'

/** The client id with which players sign in to AI assistants. */
export const ASSISTANT_CLIENT_ID = 'kestovaLocalAssistantClient00001'

/** The key with which clients call the GIF provider. */
export const GIF_KEY = 'kestovaLocalGifs000000000000000000000000000000000000000000000001'

/** The desktop application's pages; the host serves them to its own windows only. */
export const DESKTOP_ORIGIN = 'http://kestova.localhost'
/** The link scheme of the phone application. */
export const PHONE_SCHEME = 'kestova'

export const DEFAULT_PORT = 4870
export const TWITCH_PORT = 4871
