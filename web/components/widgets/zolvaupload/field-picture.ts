import { asMarkup } from '@/kit/escape'
import { bMobile } from '@/lib/environment'
import { compressPicture, isPicture, pictureText } from '@/lib/files/pictures'
import { toast } from '@/lib/messages'
import { aboutFile, pictureFaults, pictureQuality } from './checks'

/** What phones make of a photo that is larger than the field takes: they have no smaller ones to choose. */
const photo = { quality: 0.5, longest: 1000 }

/** The text of a picture that a field holds itself, up to so many "k"; nothing when the user has read what is wrong with it. */
export async function fieldPicture(file: File, limit: number, quality?: number): Promise<string | undefined> {
  if (file.type.startsWith('image/') && !(await isPicture(file))) {
    toast.failure(asMarkup(aboutFile(file.name, '不是有效的图片')))
    return undefined
  }
  const isLarge = bMobile() && pictureFaults(file, limit).length > 0
  const picture = isLarge ? await compressPicture(file, photo.quality, photo.longest) : file
  const faults = pictureFaults(picture, limit)
  for (const fault of faults) toast.failure(asMarkup(fault))
  if (faults.length) return undefined
  return pictureText(picture, quality ?? (isLarge ? 1 : pictureQuality(file.size)))
}
