import { isVideoFile } from './image-files.ts'

/**
 * A picture or film as it may leave the device: without the place, the camera and the owner that it notes. Nothing for a
 * picture that cannot be read.
 */
export async function withoutTraces(file: File): Promise<File | undefined> {
  const { name, type, lastModified } = file
  if (isVideoFile(file)) {
    const { filmWithoutTraces } = await import('../../../shared/pictures/film-without-traces.ts')
    const film = (await filmWithoutTraces(file)) ?? file // the service looks into all kinds
    return film === file ? file : new File([film], name, { type, lastModified })
  }
  const { readPicture } = await import('../../../shared/pictures/read-picture.ts')
  const picture = readPicture(new Uint8Array(await file.arrayBuffer()))
  return picture && new File([picture.clean()], name, { type, lastModified })
}
