import { showImagePreview } from 'vant'

/** Pictures over the whole screen. Back closes them. */
export const showPictures = (images: string[], startPosition: number): void =>
  void showImagePreview({ images, startPosition, closeable: true })
