/*
 * Builds the designer's entry for block cards by giving the shared row-card builder texts that
 * name the fields of a block, followed by the colour collection.
 */
import { colourCollection } from '@/components/designer/panel/common-rows'
import { optionTexts } from '../datacards/design'
import { rowCards } from '../statistic/design'

export const cardblock = rowCards(
  'cardblock',
  '区块数据',
  'data_card',
  [
    ...optionTexts({
      title: '*标题字段',
      note: '描述字段',
      content: '内容字段',
      icon: '图标名称字段',
      color: '图标颜色字段',
      blockwidth: '区块宽度',
    }),
    colourCollection,
  ],
  false,
)
