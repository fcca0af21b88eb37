import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import type { Host } from '../host'
import { defaultOf, takesCursor } from '../record/defaults'

/** Scripts and references write only into fields that are there. A form that saves its record knows its own. */
export function addFields({ form, inputControls }: Host): void {
  if (form.voucherinfo.voucherno) return
  for (const { field = '', isfilter } of inputControls) {
    if (!isOn(isfilter) && !(field in form.data)) form.data[field] = null
  }
}

/** Enters the default values where nothing stands yet. */
export function enterDefaults(host: Host, controls: readonly ControlDescriptor[]): void {
  const { data, filterdata } = host.form
  for (const control of controls) {
    if (takesCursor(control)) control.iscurrent = false
    const { field = '', isfilter, options } = control
    const record = isOn(isfilter) ? filterdata : data
    if (!isBlank(options?.defaultValue) && isBlank(record[field])) record[field] = valueOf(host, control)
  }
}

function valueOf(host: Host, control: ControlDescriptor): unknown {
  const given = control.options?.defaultValue
  if (!Array.isArray(given)) return defaultOf(host, control)
  return control.type === 'checkbox' ? (given.length ? '1' : '') : given.join(',')
}
