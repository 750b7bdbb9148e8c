import { FILM_FORMATS } from '../../../shared/content-types.ts'

const SOUNDS = ['wav', 'mp3', 'aac', 'flac']
const PICTURES = ['image2', 'jpeg_pipe', 'png_pipe', 'webp_pipe', 'gif']
const PLAIN_FORMATS = [...FILM_FORMATS, ...SOUNDS, ...PICTURES, 'ass']

/**
 * Arguments with which ffmpeg reads its inputs as plain media alone. It goes by what a file holds, not by its name: a
 * "clip.mp4" from somebody else could be a list of the player's own files, and show them. What `-f` names is read too.
 * `more` is put before each input as well.
 */
export function plainInputs(args: readonly string[], more: readonly string[] = []): string[] {
  let named: string[] = []
  return args.flatMap((arg, index) => {
    if (args[index - 1] === '-f') named = [arg]
    if (arg !== '-i') return [arg]
    const formats = [...PLAIN_FORMATS, ...named].join(',')
    named = []
    return ['-format_whitelist', formats, ...more, arg]
  })
}
