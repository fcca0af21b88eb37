import { defineDesign } from '@/components/designer/core/control-design'
import { placeholder } from '@/components/designer/canvas/placeholder'
import { display, nameRow, plainSpacing, rowsAt } from '@/components/designer/panel/common-rows'
import { action, area, type PanelRow } from '@/components/designer/panel/rows'
import { openComponentSettings } from '@/components/designer/panel/component-settings'

const rows: readonly PanelRow[] = [
  nameRow,
  {
    label: 'data数据',
    path: 'options.data',
    editor: area(3),
    placeholder: "如: {code:'1',value:[1,2,3]}",
  },
  { label: '显示模板及方法集合', editor: action('配置组件', openComponentSettings) },
  display,
  ...plainSpacing,
]

const screenRows: readonly PanelRow[] = [
  ...rowsAt(rows, 'name', 'options.data'),
  { label: '显示模板及方法集合', editor: action('设定方法', openComponentSettings) },
]

export const usertmp = defineDesign({
  type: 'usertmp',
  defaults: {
    title: '模板组件',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    cols: [],
    options: {
      data: '',
      methods: [],
      created: { para: '', body: '' },
      mounted: { para: '', body: '' },
      temp: '<!-- 显示模板 -->',
    },
  },
  preview: {
    component: placeholder('自定义模板', { plain: true }),
    // The placeholder has it inside.
    box: () => ({ padding: '' }),
  },
  rows: { form: rows, portal: rows, screen: screenRows },
})
