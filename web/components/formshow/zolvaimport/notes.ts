import type { OmittedRows } from '@common/wire/import-remarks'

/** Names what an import will leave out or change. */
export interface ImportNote {
  text: string
  names: readonly string[]
  /** What can be done about it. */
  advice?: string
}

export const omittedNotes = ({ hidden, others }: OmittedRows): ImportNote[] => [
  {
    text: '以下行在文件中被筛选或隐藏，不会导入',
    names: hidden.map(([first, last]) => (first === last ? `${first}` : `${first}–${last}`)),
    advice: '需要时请取消隐藏后重新选择文件',
  },
  {
    text: '以下行是合计、说明或重复的标题，不会导入',
    names: others.map(({ row, text }) => `${row}. ${text}`),
  },
]
