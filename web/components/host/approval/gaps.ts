import { say, type Part, type Words } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import { editingGrids, rowsOf, shownGrid } from '../bodies'
import { moveCursor, moveToLine } from '../cursor'
import { isUnfilled } from '../field-rules'
import type { Host, Row } from '../host'
import { shownControl, stepRules } from './step-rules'

interface Gap {
  /** Its body, and the place of its row there; no body for the head. */
  body: string | undefined
  row: Row
  place: number
  field: string
  /** The step lets the approver fill it. */
  isOpen: boolean
}

/** The first field that the approver's step requires and the record lacks. */
function findGap(host: Host): Gap | undefined {
  const bodies = (host.apporvebodys ?? []).map(({ bodyname }) => bodyname)
  for (const body of [undefined, ...bodies]) {
    const { require = [], editable = [] } = stepRules(host, body)
    for (const [place, row] of (body ? rowsOf(host.data, body) : [host.data]).entries()) {
      const field = require.find((name) => isUnfilled(row[name]))
      if (field !== undefined) return { body, row, place, field, isOpen: editable.includes(field) }
    }
  }
  return undefined
}

/** Before an approver agrees: opens the first gap and leads there, with the reason. False when there is none. */
export function leadToGap(host: Host): boolean {
  const gap = findGap(host)
  if (!gap) return false
  const { body, row, place, field, isOpen } = gap
  const control = shownControl(host, field, body)
  const title = control?.title || control?.label || (!body && host.headitems[field]?.title) || field
  const name = body ? say`第${place + 1}行${String(title)}` : String(title)
  toast.warning(asMarkup(getLang(adviceOn(name, Boolean(control), isOpen))))
  if (!isOpen || !control) return true
  void host.editVoucher?.('button_edit')
  const grid = body && editingGrids(host, body)[0]
  if (grid) shownGrid(host, grid)?.leadTo(row, field)
  else if (body) moveToLine(host, row, field)
  else {
    host.validateField?.(field)
    moveCursor(host, control)
  }
  return true
}

function adviceOn(name: Part, isShown: boolean, isOpen: boolean): Words {
  if (!isOpen) return say`${name}不能为空，但这一步不能填写，请退回给提交人`
  return isShown
    ? say`${name}不能为空，请填写并保存后再提交`
    : say`${name}不能为空，但窗体上没有该字段，请联系设计人员`
}
