import { dataAddress, pictureIn, smallerPicture } from '@/kit/picture-files'

const withQuality = ['image/jpeg', 'image/webp']

/**
 * A smaller picture under the same name, with sides of at most so many pixels. Pictures of other types, and ones that
 * would grow, stay as they are.
 */
export async function compressPicture(file: File, quality: number, longest?: number): Promise<File> {
  return withQuality.includes(file.type) ? smallerPicture(file, { quality, longest }) : file
}

/** Whether the browser can show it. */
export const isPicture = (file: Blob): Promise<boolean> =>
  pictureIn(file).then(
    () => true,
    () => false,
  )

/** A picture as text, for fields that hold it themselves. */
export async function pictureText(file: File, quality: number): Promise<string> {
  return dataAddress(await compressPicture(file, quality))
}
