/*
 * Hands clicks on rows, cells, links and buttons to the host's props and to the design's optional
 * scripts, which are called with `?.` and skipped where there are none. Row buttons and links
 * share one pause for the whole grid, while toolbar buttons are held back by their own id. A link
 * runs the button script first and then opens another form in a drawer or dialog of the parent,
 * with parameters computed by an expression of the design.
 */
import { isOn } from '@common/design'
import { compileScript } from '@/lib/scripts/compile'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { refuses } from '../core/settings'
import type { EventColumn, GridFeature } from '../grid'
import type { CustomElement } from './display'
import { tellScriptError } from './scripts'

export interface ToolbarButton {
  btnid: string
  btntitle?: string
  type?: string
  size?: string
  plain?: unknown
  margin?: string
}

/** A link column, or a part of a custom column: what may open another form. */
type Link = Record<string, unknown>

export interface Actions {
  rowclick(row: Row, column: EventColumn, event: Event): void
  rowclick_ori(row: Row, column: EventColumn, event: Event): void
  rowdblclick(row: Row, column: EventColumn, event: Event): void
  celldblclick(row: Row, column: EventColumn, cell: Element, event: Event): void
  linkClick(row: Row, item: Link): Promise<void>
  tmpbtnclick(row: Row, button: CustomElement | { name: string }): Promise<void>
  tmpbtnclick1(command: { name: string; row: Row }): Promise<void>
  tbbtnClick(button: ToolbarButton): Promise<void>
  toolbarBtnVisible(button: ToolbarButton): boolean
}

/**
 * In milliseconds. Row clicks count it from the click, toolbar buttons from the end of their work.
 */
const shortestPause = 300

const sides = ['rtl', 'ltr', 'ttb', 'btt'] as const
/**
 * A word that is none of the four sides gives 'rtl': 'ttb' stays 'ttb', 'left' becomes 'rtl'.
 */
const sideOf = (word: unknown) => sides.find((side) => side === word) ?? 'rtl'

export const actions: GridFeature<Actions> = (grid) => {
  let isPausing = false
  const busyButtons = new Set<string>()

  /** One click on a row's buttons and links at a time: a second one soon after is a slip. */
  function isSlip(item: unknown): boolean {
    // A refused click does not prolong the pause: after a click at 0 ms, one at 200 ms is dropped
    // and one at 310 ms passes, even if the first script still runs.
    if (isPausing) {
      console.info('按钮点击频率太高', item)
      return true
    }
    isPausing = true
    setTimeout(() => (isPausing = false), shortestPause)
    return false
  }

  function openLinked(row: Row, item: Link): void {
    const { parent, config } = grid
    const name = textOf(item.linkformid)
    if (!parent || !isOn(item.islink) || !name) return
    // A fresh symbol equals nothing that the expression could return, so a failure cannot be
    // mistaken for a result.
    const failed = Symbol('failed')
    const body = textOf(item.linkpara)
    const formpara = body
      ? compileScript({
          owner: config.name,
          name: 'linkpara',
          params: ['row', 'item'],
          body: `return (${body})`,
          host: grid,
          onError: (error) => {
            tellScriptError('linkpara')(error)
            return failed
          },
        })?.(row, item)
      : {}
    // An expression that fails or gives undefined opens no form, while an empty `linkpara` opens
    // it with {}.
    if (formpara === failed || formpara === undefined) return
    const common = { name, title: textOf(item.linktitle), reload: true, formpara: formpara as Row }
    if (item.wintype === 'draw') {
      parent.openDrawer({
        ...common,
        id: 'form_drawform',
        direction: sideOf(item.drawposition),
        size: textOf(item.drawsize) || '70%',
      })
      return
    }
    parent.showDialog({
      ...common,
      id: 'form1_linksys',
      fullscreen: isOn(item.fullscreen),
      newwin: item.newwin,
      width: textOf(item.linkwidth) || '70%',
      height: textOf(item.linkheight) || '600px',
    })
  }

  return {
    rowclick(row, column, event) {
      if (!grid.isPhoneList) grid.rowclick_ori(row, column, event)
    },
    rowclick_ori(row, column, event) {
      grid.props.tbrowclick?.(row, column, event, grid.config.name)
      grid.rowclick1?.(row, column, event, grid)
    },
    rowdblclick: (row, column, event) => void grid.rowdblclick1?.(row, column, event, grid),
    celldblclick: (row, column, cell, event) => void grid.celldblclick1?.(row, column, cell, event, grid),
    async linkClick(row, item) {
      if (isSlip(item)) return
      // Awaited before the form opens, so `linkpara` is computed from the row as the script leaves
      // it. If the script throws, no form opens.
      await grid.custombtnclick1?.(row, item.name ?? item.linkbtnname)
      openLinked(row, item)
    },
    async tmpbtnclick(row, button) {
      if (isSlip(button)) return
      await grid.custombtnclick1?.(row, button.name)
    },
    // Goes through `tmpbtnclick`, so the shared pause holds here too.
    tmpbtnclick1: ({ row, name }) => grid.tmpbtnclick(row, { name }),
    async tbbtnClick(button) {
      const { btnid } = button
      if (busyButtons.has(btnid)) return console.info('按钮点击频率太高', button)
      busyButtons.add(btnid)
      try {
        grid.commitCell()
        await grid.tbbtnclick1?.(btnid, grid)
        await grid.props.toolbarclick?.(btnid)
      } finally {
        // Runs after a failure as well, or the button would stay blocked. With scripts that take 2
        // s, the same button answers again after about 2.3 s.
        setTimeout(() => busyButtons.delete(btnid), shortestPause)
      }
    },
    toolbarBtnVisible: (button) => !refuses(grid.toolbarBtnVisible1?.(button)),
  }
}
