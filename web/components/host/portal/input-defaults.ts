import { watch } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import type { Host } from '../host'
import { beginFilter, isFirstToFill } from '../query-filters'
import { defaultOf, hasDefault } from '../record/defaults'
import { enterDefault } from '../references'

/** Scripts and references write only into fields that are there. A form that saves its record knows its own. */
export function addFields(host: Host): void {
  const { form, headInputs } = host
  for (const { field = '', isfilter } of headInputs) {
    if (isOn(isfilter)) beginFilter(host, field)
    else if (!form.voucherinfo.voucherno && !(field in form.data)) form.data[field] = null
  }
}

/**
 * Enters the default values where nothing stands yet: at once on a page, and into the fields of a record whenever one is
 * added. A stored one is as its people left it. A box that is not ticked has `unticked`.
 */
export function enterDefaults(host: Host, unticked?: string): void {
  const { form, headInputs } = host
  for (const control of headInputs) if (fieldOf(control).takesCursor) control.iscurrent = false
  const inputs = headInputs.filter(hasDefault)
  const isStored = ({ field = '', isfilter }: ControlDescriptor) =>
    Boolean(form.voucherinfo.voucherno) && !isOn(isfilter) && field in form.headitems
  enter(
    host,
    inputs.filter((control) => !isStored(control)),
    unticked,
  )
  const ofRecord = inputs.filter(isStored)
  if (!ofRecord.length) return
  // A draft is taken up as it was left, too.
  const isNew = () => form.vostate === 'add' && !form.mytmpkeyid
  host.scope.run(() =>
    watch(
      () => [form.vostate, form.record],
      () => isNew() && enter(host, ofRecord, unticked),
      { immediate: true },
    ),
  )
}

function enter(host: Host, controls: readonly ControlDescriptor[], unticked?: string): void {
  const { data, filterdata, headbefore } = host.form
  for (const control of controls) {
    const { field = '', isfilter } = control
    const record = isOn(isfilter) ? filterdata : data
    if (!isBlank(record[field]) || (record === filterdata && !isFirstToFill(host, field))) continue
    enterDefault(host, record, control, () => pageDefault(host, control, unticked))
    // Nobody has entered it.
    if (record === data) headbefore[field] = record[field]
  }
}

/** On portal pages 0 is no bound. */
export const pageBound = (setting: unknown) => (Number(setting) === 0 ? undefined : setting)

/** What an input of a page begins with. */
export function pageDefault(host: Host, control: ControlDescriptor, unticked?: string): unknown {
  const { type, options = {} } = control
  const given = options.defaultValue
  const isList = Array.isArray(given)
  if (type === 'checkbox' && (isList || unticked !== undefined))
    return (isList ? given.length : isOn(given)) ? '1' : (unticked ?? '')
  const bounds = { min: pageBound(options.min), max: pageBound(options.max) }
  return defaultOf(host, { ...control, options: { ...options, ...bounds } })
}
