import type Quill from 'quill'

const largeFile = 1024 ** 2
const longestEdge = 2000

/** Puts pictures into a text. Photos come smaller than cameras take them: few mailboxes would accept several. */
export async function insertPictures(
  quill: Quill,
  { index, length }: { index: number; length: number },
  files: readonly File[],
): Promise<void> {
  quill.deleteText(index, length, 'user')
  const addresses = await Promise.all(
    files.map(async (file) => addressOf(await smaller(file).catch(() => file))),
  )
  for (const [place, address] of addresses.entries())
    quill.insertEmbed(index + place, 'image', address, 'user')
  quill.setSelection(index + addresses.length, 'silent')
}

async function smaller(file: File): Promise<Blob> {
  // Animated ones would stand still.
  if (file.size < largeFile || file.type === 'image/gif') return file
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, longestEdge / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: picture.width * scale, height: picture.height * scale })
  const pen = canvas.getContext('2d')
  if (!pen) return file
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const drawn = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.85))
  return drawn && drawn.size < file.size ? drawn : file
}

function addressOf(picture: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error ?? new Error('无法读取图片'))
    reader.readAsDataURL(picture)
  })
}
