import { defineControl } from '../../control'
import { visibleFormula } from '../../item/scripts'
import { clickScript } from '../button'
import { entryScript } from '../dropdownbtn'
import ButtonGroup from './ButtonGroup.vue'

export const btngroup = defineControl({
  type: 'btngroup',
  component: ButtonGroup,
  entryEvents: [
    { ...visibleFormula, method: 'visible_formula{key}' },
    {
      ...clickScript,
      filled: true,
      // A search button runs its own.
      when: ({ type }) => type !== 'searchbutton',
      fault: '按钮 {text}[{name}] 自定义事件错误：',
    },
    entryScript,
  ],
})
