import { defineDesign } from '@/components/designer/core/control-design'
import { on } from '@/components/designer/panel/conditions'
import type { EventRow } from '@/components/designer/panel/rows'
import LabelPreview from './LabelPreview.vue'
import { portalInput } from '../../design/portal-input'

const clickEvent: EventRow = {
  key: 'clickevent',
  label: '点击事件',
  title: '超链接点击,参数:itemdata(绑定容器中有效)',
  when: on('options.blink'),
}

const defaults = {
  type: 'label',
  title: '文本',
  icon: 'icon iconfont qelu-common-xingzhuang-wenzi',
  name: '',
  visible: true,
  field: '',
  textalign: 'left',
  options: {
    labelcolor: '',
    labelfontsize: '14',
    defaultValue: '',
    locked: false,
    customClass: '',
    enumarr: [],
  },
}

export const label = defineDesign({
  type: 'label',
  defaults,
  variants: portalInput(
    defaults,
    { labelfontsize: '14', defaultValue: 'This is a text', locked: false, customClass: '' },
    { textalign: 'left' },
  ),
  preview: { component: LabelPreview },
  events: { form: [clickEvent], portal: [clickEvent] },
})
