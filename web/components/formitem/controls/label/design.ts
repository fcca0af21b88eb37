import { defineDesign } from '@/components/designer/core/control-design'
import { on } from '@/components/designer/panel/conditions'
import type { EventRow } from '@/components/designer/panel/rows'
import LabelPreview from './LabelPreview.vue'

const clickEvent: EventRow = {
  key: 'clickevent',
  label: '点击事件',
  title: '超链接点击,参数:itemdata(绑定容器中有效)',
  when: on('options.blink'),
}

export const label = defineDesign({
  type: 'label',
  defaults: {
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
  },
  preview: { component: LabelPreview },
  events: { form: [clickEvent] },
})
