/*
 * Describes the document comparison to the designer, for forms only: a purchase guide link, a
 * height and a script that runs before loading.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import type { PanelRow, EventRow } from '@/components/designer/panel/rows'
import GuideLink from './design/GuideLink.vue'

const rows: readonly PanelRow[] = [
  { label: 'API购买指引', editor: { kind: 'own', component: GuideLink } },
  { label: '高度', path: 'height', placeholder: '默认 100%' },
]

/**
 * The script gets docinfo and can set its path to choose the base document at run time.
 */
const events: readonly EventRow[] = [
  {
    key: 'onbeforeloadevent',
    label: '文档控件加载前事件',
    title:
      "对比组件加载前事件,参数:docinfo(动态指定基准文档的路径,示例 docinfo.path='sysplat\\files\\123.docx')",
  },
]

export const doccompare = defineDesign({
  type: 'doccompare',
  defaults: {
    title: '文档比对',
    icon: 'icon el-icon-finished',
    text: '文档比对',
    savedisable: true,
    disabled: false,
    width: '100%',
    height: '100%',
    margin: '',
    padding: '',
    clickevent: '',
  },
  rows: { form: rows },
  events: { form: events },
})
