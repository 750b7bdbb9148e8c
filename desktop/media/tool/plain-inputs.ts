import { FILM_FORMATS } from '../../../shared/content-types.ts'

/** Besides films: sounds, captions and pictures. */
const PLAIN_FORMATS = [...FILM_FORMATS, 'wav', 'mp3', 'ass', 'image2', 'jpeg_pipe', 'png_pipe', 'webp_pipe']

/**
 * Arguments with which ffmpeg reads its inputs as plain media alone. It goes by what a file holds, not by its name: a
 * "clip.mp4" from somebody else could be a list of the player's own files, and show them. What `-f` names is read too.
 */
export function plainInputs(args: readonly string[]): string[] {
  let named: string[] = []
  return args.flatMap((arg, index) => {
    if (args[index - 1] === '-f') named = [arg]
    if (arg !== '-i') return [arg]
    const formats = [...PLAIN_FORMATS, ...named].join(',')
    named = []
    return ['-format_whitelist', formats, arg]
  })
}
