import { createHash } from 'node:crypto'
import { childLists, type ControlDescriptor, type GridColumn } from '../../common/design'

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

export const numberColumn = { coltype: 'index', label: '序号', width: 56, visible: true }

/**
 * Gives every control and column a key of its own, which stays when others come, go or move: people keep layouts by these
 * keys. It is a digest, since names are free and keys become parts of method names and element ids.
 */
export function keyed(list: ControlDescriptor[]): ControlDescriptor[] {
  // As it is stored: parts that stand there twice are two.
  const own = JSON.parse(JSON.stringify(list)) as ControlDescriptor[]
  const known = new Set<string>()
  function giveKeys(controls: ControlDescriptor[], grid = ''): void {
    for (const control of controls) {
      const { type = '', field, name, coltype = '' } = control
      control.key = freeKey([grid, type, field ?? name ?? coltype], known)
      known.add(control.key)
      for (const children of childLists(control)) giveKeys(children, type === 'table' ? name : grid)
    }
  }
  giveKeys(own)
  return own
}

/** The first column of a field has the same key, whether it is a link with the data behind it or the data itself. */
function freeKey(subject: readonly unknown[], known: ReadonlySet<string>, twin = 0): string {
  const digest = createHash('sha256')
    .update(JSON.stringify([...subject, twin]))
    .digest('hex')
  const key = `c${digest.slice(0, 12)}`
  return known.has(key) ? freeKey(subject, known, twin + 1) : key
}
