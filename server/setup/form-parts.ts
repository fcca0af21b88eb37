import { walkControls, type ControlDescriptor, type GridColumn } from '../../common/design'

export const button = (
  name: string,
  text: string,
  clickevent: string,
  more: object = {},
): ControlDescriptor => ({
  type: 'button',
  name: `button_${name}`,
  text,
  btnfun: 'custom',
  clickevent,
  ...more,
})

export const toolbar = (cols: ControlDescriptor[]): ControlDescriptor => ({
  type: 'btngroup',
  autowidth: 1,
  cols,
})

export const card = (title: string, cols: ControlDescriptor[], bodystyle = ''): ControlDescriptor => ({
  type: 'card',
  title,
  margin: '0 0 12px 0',
  bodystyle,
  cols,
})

export const grid = (title: string, name: string, cols: GridColumn[]): ControlDescriptor => ({
  type: 'table',
  name,
  title,
  datasource: name,
  border: 1,
  showheader: 1,
  highlightrow: 1,
  size: 'small',
  cols,
})

export const selectionColumn = { coltype: 'selection', label: '', width: 44, visible: true }
export const numberColumn = { coltype: 'index', label: '序号', width: 56, visible: true }

/** Gives every control and column a key of its own. Fields are free to have any name, so no key is made of one. */
export function keyed(list: ControlDescriptor[]): ControlDescriptor[] {
  // As it is stored: parts that stand there twice are two.
  const own = JSON.parse(JSON.stringify(list)) as ControlDescriptor[]
  let count = 0
  for (const control of walkControls(own)) control.key = `k${++count}`
  return own
}
