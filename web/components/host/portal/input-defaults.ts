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

/** Enters the default values where nothing stands yet. A box that is not ticked has `unticked`. */
export function enterDefaults(host: Host, controls: readonly ControlDescriptor[], unticked?: string): void {
  const { data, filterdata } = host.form
  for (const control of controls) {
    if (takesCursor(control)) control.iscurrent = false
    const { field = '', isfilter, options } = control
    const record = isOn(isfilter) ? filterdata : data
    if (!isBlank(options?.defaultValue) && isBlank(record[field]))
      record[field] = valueOf(host, control, unticked)
  }
}

function valueOf(host: Host, control: ControlDescriptor, unticked?: string): unknown {
  const given = control.options?.defaultValue
  const isList = Array.isArray(given)
  if (control.type === 'checkbox' && (isList || unticked !== undefined))
    return (isList ? given.length : isOn(given)) ? '1' : (unticked ?? '')
  const value = isList ? given.join(',') : defaultOf(host, control)
  // Designers type it as a text, and scripts add it up.
  return control.type === 'number' && !Number.isNaN(Number(value)) ? Number(value) : value
}
