import { toRaw } from 'vue'
import { isEmptyText } from '@common/blank'
import { isOff, isOn, type ControlDescriptor, type GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { say } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getLang, listed } from '@/lib/translation'
import { editingGrids, keepsRows, lineInputsOf, rowsOf } from '../bodies'
import type { FormHost, Row } from '../host'
import { followParts, headInputsOf, withParts } from '../parts'

/**
 * A design that was saved before its model lost a field goes on asking for it, and nobody else would see what is entered
 * there. So these inputs are closed, and whoever opens the form reads their names. Fields that were never in the model
 * are the page's own, and stay as they are. Pivoted grids make one line of several that are alike in all other fields: these
 * are only read.
 */
export function closeLostInputs(host: FormHost): void {
  const closed = new WeakSet<object>()
  function close(): void {
    const { inputs, columns, grids } = lostInputs(host)
    const isNew = (control: ControlDescriptor) => !closed.has(toRaw(control))
    const [newInputs, newColumns] = [inputs.filter(isNew), columns.filter(isNew)]
    const pivoted = grids.filter((grid) => isOn(grid.bpivot) && !grid.lacksfields)
    const readOnly = pivoted.filter((grid) => keepsRows(host, grid) && grid.cols.some(isOpenColumn))
    const names = [
      ...newInputs.filter(isOpenInput).map(({ title, field = '' }) => title || field),
      ...newColumns.filter(isOpenColumn).map(({ label, field = '' }) => label || field),
    ]
    for (const control of [...newInputs, ...newColumns]) closed.add(toRaw(control))
    for (const input of newInputs)
      input.options = { ...input.options, disabled: true, required: false, notempty: false }
    for (const column of newColumns)
      Object.assign(column, { editable: 0, edittype: undefined, allownull: true })
    for (const grid of pivoted) grid.lacksfields = true
    tell('数据模型中已没有这些字段，不能填写：{0}。请联系表单的设计人员', names)
    tell(
      '这些交叉表用到数据模型中已没有的字段，只能查看：{0}。请联系表单的设计人员',
      readOnly.map(({ title, name }) => title || name),
    )
  }
  close()
  host.scope.run(() => followParts(host, close))
}

function lostInputs(host: FormHost) {
  const { head, bodies } = host.lostfields
  const among =
    (fields: readonly string[]) =>
    ({ field = '', isfilter }: ControlDescriptor) =>
      fields.includes(field) && !isOn(isfilter)
  const lines = Object.entries(bodies).filter(([, fields]) => fields.length)
  const found = lines.flatMap(([body, fields]) =>
    editingGrids(host, body).map((grid) => ({ grid, columns: grid.cols.filter(among(fields)) })),
  )
  return {
    inputs: [
      ...headInputsOf(host).filter(among(head)),
      ...lines.flatMap(([body, fields]) =>
        withParts(host)
          .flatMap((one) => lineInputsOf(one, body))
          .filter(among(fields)),
      ),
    ],
    columns: found.flatMap(({ columns }) => columns),
    grids: found.filter(({ columns }) => columns.some(({ useradded }) => !useradded)).map(({ grid }) => grid),
  }
}

const isOpenInput = (input: ControlDescriptor) =>
  ![input.visible, input.options?.visible].some(isOff) && fieldOf(input).isOpen

const isOpenColumn = (column: GridColumn) => !isOff(column.visible) && fieldOf(column).isOpen

/** A draft may be older than the model: nobody else would see what it holds in fields and tables that are gone since. */
export function tellLostEntries(host: FormHost, draft: Row): void {
  const { head, bodies } = host.lostfields
  const titleOf = (field: string) => headInputsOf(host).find((input) => input.field === field)?.title || field
  const lines = Object.entries(bodies).flatMap(([body, fields]) => {
    const rows = rowsOf(draft, body)
    // The table itself is gone.
    if (!host.voucherinfo.bodys.includes(body))
      return rows.length ? (editingGrids(host, body)[0]?.title ?? body) : []
    return fields.filter((field) => rows.some((row) => !isEmptyText(row[field])))
  })
  const held = head.filter((field) => !isEmptyText(draft[field])).map(titleOf)
  tell('数据模型中已没有这些内容的位置，请另行填写：{0}', [...held, ...lines])
}

function tell(text: string, names: readonly string[]): void {
  if (!names.length) return
  const list = listed([...new Set(names)].map((name) => getLang(say`“${name}”`)))
  toast.warning(asMarkup(getLang(text).replace('{0}', () => list)), 8000)
}
