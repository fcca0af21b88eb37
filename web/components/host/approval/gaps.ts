import { isBlank } from '@common/blank'
import { columnsByField, isOn } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getPhrase } from '@/lib/translation'
import { gridOf, rowsOf } from '../bodies'
import type { Host, Row } from '../host'
import { moveCursor } from '../record/defaults'

interface Gap {
  /** Its body, and the place of its row there; no body for the head. */
  body: string
  row: Row
  place: number
  field: string
  /** The step lets the approver fill it. */
  isOpen: boolean
}

/** The first field that the approver's step requires and the record lacks. */
function findGap({ approvehead, apporvebodys = [], data }: Host): Gap | undefined {
  for (const { bodyname: body, require = [], editable = [] } of [
    { bodyname: '', ...approvehead },
    ...apporvebodys,
  ]) {
    for (const [place, row] of (body ? rowsOf(data, body) : [data]).entries()) {
      // An empty list is a gap too.
      const field = require.find((name) => isBlank(String(row[name] ?? '')))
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
  const grid = body ? gridOf(host, body) : undefined
  const control = grid
    ? columnsByField(grid.cols)[field]
    : host.inputControls.find((input) => input.field === field && !isOn(input.isfilter))
  const title = control?.title || control?.label || host.headitems[field]?.title || field
  const advice = isOpen ? '不能为空，请填写并保存后再提交' : '不能为空，但这一步不能填写，请退回给提交人'
  const line = body ? ['第', String(place + 1), '行'] : []
  toast.warning(asMarkup(getPhrase(...line, String(title), advice)))
  if (!isOpen) return true
  host.editVoucher?.('button_edit')
  if (grid) host.tbrefs[grid.name]?.leadTo(row, field)
  else {
    host.validateField?.(field)
    moveCursor(host.inputControls, control)
  }
  return true
}
