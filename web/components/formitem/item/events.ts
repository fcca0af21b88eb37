import type { EventScript } from '@/lib/scripts/events'

/** Whether a control is drawn. */
export const visibleFormula: EventScript = {
  key: 'visibleformula',
  method: 'visible_formula1',
  params: ['row'],
  fault: '控件 [{name}] 显示表达式代码错误,原因:',
  lightly: true,
  throws: true,
  whileDrawing: true,
}

/** What the formula's answer means. A switch that somebody has just turned off holds "0". */
export const showsBy = (answer: unknown): boolean => Boolean(answer) && answer !== '0'

export const labelClick: EventScript = {
  key: 'labelclickevent',
  click: true,
  method: 'label_{key}_click',
  params: ['config'],
  async: true,
  evenBlank: true,
  fault: '挂载字段标签[{name}]点击事件出错:',
}
