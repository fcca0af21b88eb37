import { formatDate } from '@/lib/format/dates'
import { withMembers } from '../../variant'
import { datetime } from '.'

/** Big screens are told of a moment with dashes, though they store it as forms do. */
export const screenDateTime = withMembers(datetime, (item) => ({
  async valueChanged(value: string) {
    item.form.valueChanged(item.config.field ?? '', formatDate(value, 'YYYY-MM-DD HH:mm:ss') ?? '')
  },
}))
