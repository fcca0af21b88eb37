import { controlOptions, without } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { on } from '@/components/designer/panel/conditions'
import type { EventRow } from '@/components/designer/panel/rows'
import { pageInput } from '../../design/portal-input'

const events: readonly EventRow[] = [
  labelClickEvent,
  {
    key: 'searchevent',
    label: '远程检索方法',
    title: "远程检索方法,参数:query (检索内容),需返回数组，如 [{code:'001',name:'a'},{code:'002',name:'b'}]",
    when: on('options.remotesearch'),
  },
]

const defaults = {
  type: 'select',
  title: '下拉列表',
  icon: 'icon iconfont qelu-common-biaodanzujian-xialakuang',
  name: '',
  visible: true,
  field: '',
  options: controlOptions.select,
}

export const select = defineDesign({
  type: 'select',
  defaults,
  variants: pageInput(defaults, without(controlOptions.select, 'remotesearch')),
  preview: { labelled: true },
  events: { form: events },
})
