import { walkControls, type FormDesign, type TableDescriptor } from '../../common/design'
import { allowedTypes, isOfType } from '../../common/file-types'
import { forms } from '../forms/forms'
import type { FileOwner } from './owners'

/** Whether a column that is filled with the field's files takes one of this name. Without such columns, any file goes. */
export function acceptsFile({ model, field }: FileOwner, name: string): boolean {
  const columns = [...forms.values()]
    .filter(({ models }) => models.includes(model))
    .flatMap(({ design }) => [...walkControls((JSON.parse(design) as FormDesign).list)])
    .flatMap((control) => (control.type === 'table' ? (control as TableDescriptor).cols : []))
    .filter((column) => column.field === field && column.edittype === 'image')
  return !columns.length || columns.some((column) => isOfType(name, allowedTypes(column)))
}
