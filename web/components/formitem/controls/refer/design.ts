import { controlOptions, without } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { eventsAt, labelClickEvent } from '@/components/designer/panel/common-rows'
import type { EventRow } from '@/components/designer/panel/rows'
import ReferPreview from './ReferPreview.vue'
import { pageInput } from '../../design/portal-input'

const events: readonly EventRow[] = [
  labelClickEvent,
  {
    key: 'clickevent',
    label: '按钮点击事件',
    title: '按钮点击,参数:referinfo,通过console.log(referinfo)查看结构',
  },
  {
    key: 'beforerefer',
    label: '参照前事件',
    title:
      '参照前,参数:refertype,fieldname 返回值方式:1 return false 禁止参照; 2 return {filter:查询条件,para:{参数1:值,参数2:值} } para用法:参照窗体通过this.form.formpara.userpara获取',
  },
  { key: 'afterrefer', label: '参照后事件', title: '参照后,参数:refertype,fieldname' },
]

const pageEvents = eventsAt(events, 'clickevent', 'beforerefer', 'afterrefer')

const defaults = {
  type: 'refer',
  title: '参照框',
  icon: 'icon iconfont qelu-common-icon_rukou',
  name: '',
  visible: true,
  textlength: 100,
  field: '',
  display: '',
  btnclick: '',
  options: controlOptions.refer,
}

export const refer = defineDesign({
  type: 'refer',
  defaults,
  variants: pageInput(defaults, without(controlOptions.refer, 'opentype'), {
    textlength: 100,
    btnclick: '',
  }),
  preview: { labelled: true, component: ReferPreview },
  events: { form: events, portal: pageEvents, screen: pageEvents },
})
