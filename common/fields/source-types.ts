/** What data models, lists and imports call the values of a field. */
export const sourceTypes = { text: '文本', number: '数字', date: '日期', datetime: '时间' } as const

interface SourceField {
  dbtype?: string
}

/** Fields of a record's head say it in English. */
export const holdsNumbers = (item?: SourceField): boolean =>
  item?.dbtype === 'number' || item?.dbtype === sourceTypes.number

export const holdsTexts = (item?: SourceField): boolean => item?.dbtype === sourceTypes.text
