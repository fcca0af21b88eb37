/*
 * Describes the text data card to the designer, placing the font rows between the field rows and
 * the note's styling.
 */
import { colour } from '@/components/designer/panel/rows'
import { optionTexts } from '../datacards/design'
import { fontRows, rowCards } from '../statistic/design'

export const datatext = rowCards('datatext', '文本数据', 'data_text', [
  ...optionTexts({ title: '*标题字段', note: '描述字段' }),
  ...fontRows,
  ...optionTexts({ notefontsize: '描述字体大小' }),
  { label: '描述字体颜色', path: 'options.notefontcolor', editor: colour() },
])
