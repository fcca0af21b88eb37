const extensionsByKind = {
  image: 'png jpg jpeg bmp gif image svg webp',
  txt: 'txt',
  excel: 'xls xlsx',
  word: 'doc docx',
  pdf: 'pdf',
  ofd: 'ofd',
  ppt: 'ppt',
  video: 'mp4 m2v mkv mov',
  radio: 'mp3 wav wmv',
}

export type FileKind = keyof typeof extensionsByKind | 'other'

const kindByExtension = new Map(
  Object.entries(extensionsByKind).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension) => [extension, kind as FileKind] as const),
  ),
)

/** What kind of file a name stands for, by its extension; false without a name. */
export function getFileType(name?: string | null): FileKind | false {
  if (!name) return false
  return kindByExtension.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ?? 'other'
}
