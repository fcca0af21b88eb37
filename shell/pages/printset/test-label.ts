const lines = [
  '! 0 200 200 550 1',
  'PAGE - WIDTH 576',
  'BOX 0 0 576 450 2',
  'LINE 0 88 576 88 1',
  'LINE 0 216 576 216 1',
  'CENTER',
  'T 8 0 0 40 入库单 ',
  'LEFT',
  'LEFT',
  'T 8 0 5 100 小车号:123 制单人:aaa 日期:20220101',
  '',
  'T 8 0 5 130 品种:a 规格:b 形式:c ',
  'T 8 0 5 160 单据编号:123 ',
  'T 8 0 10 240 姓名',
  'T 8 0 450 240 数量',
  'PRINT',
]

/** A stock-in document in the printers' command language, CPCL. */
export const testLabel = lines.map((line) => `${line}\r\n`).join('')
