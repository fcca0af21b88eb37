const withQuality = ['image/jpeg', 'image/webp']

/**
 * A smaller picture under the same name, with sides of at most so many pixels. Pictures of other types, and ones that
 * would grow, stay as they are.
 */
export async function compressPicture(file: File, quality: number, longest = Infinity): Promise<File> {
  if (!withQuality.includes(file.type)) return file
  const { default: Compressor } = await import('compressorjs')
  return new Promise((success, error) => {
    const size = { maxWidth: longest, maxHeight: longest }
    new Compressor(file, { quality, ...size, convertSize: Infinity, success, error })
  })
}

/** Whether the browser can show it. Its type says nothing: that follows from the name. */
export async function isPicture(file: Blob): Promise<boolean> {
  const image = new Image()
  const address = URL.createObjectURL(file)
  try {
    image.src = address
    await image.decode()
    return true
  } catch {
    return false
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** A picture as text, for fields that hold it themselves. */
export async function pictureText(file: File, quality: number): Promise<string> {
  const smaller = await compressPicture(file, quality)
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error ?? new Error('无法读取图片'))
    reader.readAsDataURL(smaller)
  })
}
