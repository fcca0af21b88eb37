import { today } from '@/kit/today'
import { getDate } from '@/lib/format/dates'
import { isBlank, textOf } from '../../item/item'
import { withMembers } from '../../variant'
import { time } from '.'

const twoDigits = (part: number) => String(part).padStart(2, '0')

const timeOf = (stored: unknown) =>
  stored instanceof Date
    ? [stored.getHours(), stored.getMinutes(), stored.getSeconds()].map(twoDigits).join(':')
    : textOf(stored)

/** Portal pages keep a time as a date of the day on which it was entered; a default is the bare time. */
export const portalTime = withMembers(time, (item) => ({
  get value() {
    return timeOf(item.target[item.config.field ?? ''])
  },
  set value(text: unknown) {
    const { target, config } = item
    if (config.field)
      target[config.field] = isBlank(text) ? null : new Date(`${getDate(today())} ${textOf(text)}`)
  },
  async valueChanged() {
    const { form, target, config } = item
    form.valueChanged(config.field ?? '', target[config.field ?? ''])
  },
}))
