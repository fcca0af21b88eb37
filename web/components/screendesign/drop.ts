import type { ControlDescriptor } from '@common/design'
import type { DropRule, DropRules } from '@/components/designer/core/drop'

/** Only layout rows stand on a screen itself. All else stands in their columns, or in the cards and borders there. */
const page: DropRule = {
  group: 'grid',
  holds: ['layout'],
  hint: '拖放布局容器到此处',
  rekeysMoved: true,
  keysEntriesOf: [],
}

/** What widgets look for in their descriptors. */
function complete(control: ControlDescriptor, newKey: () => string): void {
  const { type = '', options, header, key } = control
  if (type === 'scrolltable' && Array.isArray(header)) {
    for (const column of header as ControlDescriptor[]) column.key = newKey()
  } else if (type.includes('chart-')) (control.options ??= {}).key = key
  else if (options) options.options ??= null
}

const column: DropRule = {
  rekeys: /chart-|^usertmp$/,
  keyedFirst: /^usertmp$/,
  keysEntriesOf: ['table'],
  clearsSpacing: true,
  complete,
}

/** The rules of big screens. */
export const screenDropRules: DropRules = {
  page,
  layout: column,
  // Stored screens may have these, which the palette doesn't offer.
  container: column,
  tabpanel: column,
  collapse: column,
  btngroup: { keysEntriesOf: [] },
  card: { rekeys: /^usertmp$/, keysEntriesOf: [] },
  border: { keysEntriesOf: [] },
}
