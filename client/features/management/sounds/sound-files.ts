/** The file types in dialogs for choosing sounds. The service checks the content. */
export const SOUND_FILES = 'audio/*,.mp3,.wav,.ogg,.opus,.m4a,.aac,.flac,.webm'
