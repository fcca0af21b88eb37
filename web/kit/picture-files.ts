/** The picture in a file. Rejects what the browser can't show: the type of a file follows from its name alone. */
export async function pictureIn(file: Blob): Promise<HTMLImageElement> {
  const picture = new Image()
  const address = URL.createObjectURL(file)
  try {
    picture.src = address
    await picture.decode()
    return picture
  } finally {
    URL.revokeObjectURL(address)
  }
}

interface Drawing {
  /** From 0 to 1. */
  quality: number
  /** The most pixels of a side. */
  longest?: number | undefined
  type?: string
}

/** A picture under the same name that takes less room. One that would grow stays as it is. */
export async function smallerPicture(
  file: File,
  { quality, longest = Infinity, type = file.type }: Drawing,
): Promise<File> {
  const picture = await pictureIn(file)
  const scale = Math.min(1, longest / Math.max(picture.naturalWidth, picture.naturalHeight))
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: picture.naturalWidth * scale, height: picture.naturalHeight * scale })
  const pen = canvas.getContext('2d')
  if (!pen) return file
  // Else what can be seen through would become black.
  pen.fillStyle = type === 'image/jpeg' ? '#fff' : 'transparent'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const drawn = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality))
  return drawn && drawn.size < file.size ? new File([drawn], file.name, { type: drawn.type }) : file
}

/** A file as text that stands in the place of its address. */
export function dataAddress(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error ?? new Error('无法读取图片'))
    reader.readAsDataURL(file)
  })
}
