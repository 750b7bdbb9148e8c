/** What the windows that choose sounds offer; the service judges what they hold. */
export const SOUND_FILES = 'audio/*,.mp3,.wav,.ogg,.opus,.m4a,.aac,.flac,.webm'
