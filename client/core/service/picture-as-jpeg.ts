import { SCREEN_PIXELS, sizeWithin } from '../../../shared/pictures/limits.ts'

/** For pictures of a kind that the service doesn't take. Nothing for what this browser cannot read itself. */
export async function pictureAsJpeg(file: File): Promise<File | undefined> {
  try {
    const picture = await createImageBitmap(file)
    const { width, height } = sizeWithin(picture, SCREEN_PIXELS)
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height)
    picture.close()
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 })
    return new File([jpeg], file.name.replace(/\.\w+$|$/, '.jpg'), { type: jpeg.type, lastModified: file.lastModified })
  } catch (error) {
    console.warn('Error reading a picture:', error)
    return undefined
  }
}
