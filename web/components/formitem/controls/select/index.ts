import { defineControl } from '../../control'
import Select from './Select.vue'

export const select = defineControl({
  type: 'select',
  framed: true,
  value: { record: 'selectModel', filter: 'selectModel' },
  asksFor: 'choice',
  underlined: true,
  offersRows: true,
  component: Select,
  events: [
    {
      key: 'searchevent',
      method: 'select_{key}_search',
      params: ['query'],
      async: true,
      throws: true,
      fault: '挂载下拉框[{name}]搜索事件出错:',
    },
  ],
})
