/*
 * Describes the quick filter to the designer, for forms. Its search rows and its events come from
 * the search button's design, so a change there shows here too. `gridconfig` starts empty, and the
 * control reports that until a list is linked.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { display, mobileHidden, nameRow, size, verticalAlign } from '@/components/designer/panel/common-rows'
import { buttons } from '@/components/designer/panel/rows'
import { searchEvents, searchRows } from '../searchbutton/design'

export const quickfilter = defineDesign({
  type: 'quickfilter',
  defaults: {
    title: '快速过滤',
    icon: 'icon iconfont qelu-common-chaxun',
    gridconfig: '',
    size: 'mini',
    laytype: '',
  },
  preview: { still: true },
  rows: {
    form: [
      nameRow,
      { label: '搜索框宽度', path: 'filterwidth' },
      mobileHidden,
      ...searchRows,
      ...size,
      { label: '排列类型', path: 'laytype', editor: buttons(['col', '松散'], ['', '紧凑']) },
      display,
      verticalAlign,
    ],
  },
  events: { form: searchEvents },
})
