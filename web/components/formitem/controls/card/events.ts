/*
 * Declares the scripts of a card: the click on a button, and for bound cards the change of a value
 * and the drawing of a row.
 */
import { isOn, type ControlDescriptor } from '@common/design'
import type { EventScript } from '@/lib/scripts/events'

const isBound = ({ databind }: ControlDescriptor) => isOn(databind)

/**
 * `cardDataBind` runs while its row is drawn and is the only one not marked `async`.
 */
export const cardEvents: readonly EventScript[] = [
  {
    key: 'clickevent',
    click: true,
    method: 'btn_{key}_click',
    params: ['btnname', 'itemdata'],
    async: true,
    evenBlank: true,
    throws: true,
    fault: '挂载卡片按钮[{name}]点击事件出错:',
  },
  {
    key: 'cardValueChanged',
    method: 'cardValueChanged_{name}',
    params: ['field', 'value', 'row'],
    async: true,
    onHost: true,
    when: isBound,
    fault: '挂载卡片[{name}]值变更事件出错:',
  },
  {
    key: 'cardDataBind',
    method: 'cardDataBind_{key}',
    params: ['rowdata', 'config', 'row'],
    onHost: true,
    throws: true,
    when: isBound,
    fault: '挂载卡片[{name}]绑定事件出错:',
    whileDrawing: true,
  },
]
