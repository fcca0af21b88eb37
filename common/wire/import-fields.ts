import type { OpReply } from '../reply'

/** A body of the form, and its sheet in the workbook. */
export interface Alias {
  calias: string
  ctabtitle: string
}

export interface FieldInfo {
  calias: string
  cfieldname: string
  cdescription: string
  /** "数字", "日期", "时间" or another type. */
  cdbtype: string
}

export interface ImportFieldsReply extends OpReply<FieldInfo[]> {
  result1?: Alias[]
}
