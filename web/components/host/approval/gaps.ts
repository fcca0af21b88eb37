import { obstacleAdvice } from '@common/flow/obstacles'
import { fieldPath } from '@common/following-fields'
import { say } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import { editingGrids, rowsOf, shownGrid } from '../bodies'
import { moveCursor, moveToLine } from '../cursor'
import { isUnfilled } from '../field-rules'
import type { Host, Row } from '../host'
import { demandsOf, type Demand } from './step-rules'

/** A field that the approver's step requires and the record lacks. */
interface Gap extends Demand {
  /** Its body, and the place of its row there; no body for the head. */
  body: string | undefined
  row: Row
  place: number
}

function gapsOf(host: Host): Gap[] {
  const bodies = (host.apporvebodys ?? []).map(({ bodyname }) => bodyname)
  return [undefined, ...bodies].flatMap((body) => {
    const demands = demandsOf(host, body)
    const rows: readonly Row[] = body ? rowsOf(host.data, body) : [host.data]
    return rows.flatMap((row, place) =>
      demands
        .filter(({ field }) => isUnfilled(row[field]))
        .map((demand) => ({ ...demand, body, row, place })),
    )
  })
}

const isAsked = ({ obstacle, controlIn, row }: Gap) => Boolean(obstacle ?? controlIn(row))

/** What the step requires and the form doesn't show in this record, by its paths. The server knows no conditions of forms. */
export function unaskedFields(host: Host): string[] {
  const unasked = gapsOf(host).filter((gap) => !isAsked(gap))
  return [...new Set(unasked.map(({ body = '', field }) => fieldPath(body, field)))]
}

/** Before an approver agrees: opens the first gap and leads there, with the reason. False when there is none. */
export function leadToGap(host: Host): boolean {
  const gap = gapsOf(host).find(isAsked)
  if (!gap) return false
  const { body, row, place, field, obstacle, controlIn } = gap
  const control = controlIn(row)
  const title = control?.title || control?.label || (!body && host.headitems[field]?.title) || field
  const name = body ? say`第${place + 1}行${String(title)}` : String(title)
  const advice = obstacle ? obstacleAdvice(name, obstacle) : say`${name}不能为空，请填写并保存后再提交`
  toast.warning(asMarkup(getLang(advice)))
  if (obstacle || !control) return true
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
