import { defineControl } from '../../control'
import Refer from './Refer.vue'
import { missingSetting, referMembers } from './reference'

export const refer = defineControl({
  type: 'refer',
  framed: true,
  value: { record: 'plain', filter: 'plain' },
  asksFor: 'choice',
  takesFocus: true,
  underlined: true,
  component: Refer,
  members: referMembers,
  lacks: missingSetting,
  events: [
    {
      key: 'clickevent',
      method: 'refbtn_{key}_click',
      params: ['referinfo'],
      async: true,
      fault: '挂载[{name}]参照按钮点击事件出错:',
    },
    {
      key: 'beforerefer',
      method: 'refbtn_{key}_beforeref',
      params: ['refertype', 'fieldname'],
      async: true,
      // Without its condition the list would offer too much.
      throws: true,
      fault: '挂载[{name}]参照前事件出错:',
    },
    {
      key: 'afterrefer',
      method: 'refbtn_{key}_afterref',
      params: ['refertype', 'fieldname'],
      async: true,
      fault: '挂载[{name}]参照后事件出错:',
    },
  ],
})
