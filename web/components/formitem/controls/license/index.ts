/*
 * Registers the certificate widget, whose view is loaded by a dynamic import.
 */
import { isOn } from '@common/design'
import { toast } from '@/lib/messages'
import { widgetControl } from '../widget-control'

export const license = widgetControl({
  type: 'license',
  view: () => import('@/components/widgets/license/ZolvaLicense.vue'),
  rows: { code: 'datasource' },
  // Complains only if some text is bound while the data source is empty; without a list of texts
  // there is no message.
  unset({ datasource, options }) {
    const items = Array.isArray(options?.options) ? (options.options as { bind?: unknown }[]) : []
    return !datasource && items.some(({ bind }) => isOn(bind)) ? '授权书控件数据源未设定' : undefined
  },
  tellUnset: (text) => toast.warning(text),
})
