import { say, typed } from '@common/sentence'
import { getFileType } from '@/lib/format/files'
import { getLang } from '@/lib/translation'
import type { UploadSettings } from './settings'

const extensions = {
  video: ['.mov', '.mp4', '.mkv', '.m2v'],
  image: ['.png', '.jpg', '.jpeg', '.bmp', '.gif', '.image', '.svg', '.webp'],
}

/** What keeps a file from being sent, as the user reads it. */
export function refusalOf(
  file: Pick<File, 'name' | 'size'>,
  settings: Pick<UploadSettings, 'accept' | 'maxsize' | 'isPictureText' | 'ocrtype'>,
): string | undefined {
  const { accept, maxsize, isPictureText, ocrtype } = settings
  if (accept && !accepts(accept, file.name)) return aboutFile(file.name, '不允许上传')
  // Such pictures have a limit of their own.
  if (isPictureText) return undefined
  if (maxsize && file.size / 1024 ** 2 > maxsize) return getLang(say`文件大小不允许超过${maxsize}M`)
  const kind = getFileType(file.name) || 'other'
  if (ocrtype === 'invoice' && !['image', 'pdf', 'ofd'].includes(kind))
    return '发票文件必须是图片/pdf/ofd类型之一'
  if (['ocr', 'ocrcard'].includes(ocrtype) && kind !== 'image') return '上传文件必须是图片'
  return undefined
}

function accepts(accept: string, name: string): boolean {
  const entries = accept
    .toLowerCase()
    .split(',')
    .map((entry) => entry.trim())
  const named = (kind: keyof typeof extensions) =>
    entries.some((entry) => entry.includes(kind)) ? extensions[kind] : []
  const extension = name.slice(name.lastIndexOf('.')).toLowerCase()
  return name.includes('.') && [...entries, ...named('video'), ...named('image')].includes(extension)
}

/** "文件", the name and what there is to say about it. */
export const aboutFile = (name: string, text: string): string => getLang(say`文件${typed(name)}${text}`)

const mib = 1024 ** 2

/** What is wrong with a picture that a field is to hold. Both may be. */
export function pictureFaults({ type, size }: Pick<File, 'type' | 'size'>, limit: number): string[] {
  const faults: [boolean, string][] = [
    [!type.startsWith('image/'), getLang('上传头像图片只能是 JPG 格式!')],
    [size / mib >= limit / 1000, getLang(say`上传头像图片大小不能超过 ${limit}k`)],
  ]
  return faults.flatMap(([isWrong, text]) => (isWrong ? [text] : []))
}

/** Records carry such pictures with every load, so they are kept very small. */
export function pictureQuality(size: number): number {
  const steps: [number, number][] = [
    [8, 0.1],
    [4 + 1 / mib, 0.2],
    [2 + 1 / mib, 0.3],
    [0, 0.4],
  ]
  const quality = steps.find(([least]) => size / mib >= least)?.[1] ?? 0.4
  return quality / (size > 200 * 1024 ? 20 : 8)
}
