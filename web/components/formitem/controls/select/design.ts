/*
 * Describes the drop-down to the designer, on forms and on portal pages. Both share the rows for
 * the placeholder and multiple choice, but their content differs: forms add entries of the user's
 * own and remote search, while pages have the data set and its choices. Remote search belongs to
 * forms throughout, so the page variants are built from options without `remotesearch`, and the
 * search event is listed for forms alone.
 */
import { controlOptions, without } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { on } from '@/components/designer/panel/conditions'
import { onOff, type EventRow, type PanelRow } from '@/components/designer/panel/rows'
import { formChoices, pageChoices, remote } from '../../design/choice-rows'
import { inputRows, pageRows, placeholder } from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

const entry: readonly PanelRow[] = [
  placeholder,
  { label: '允许多选', path: 'options.multiple', editor: onOff() },
]

/**
 * The search script is offered only while remote search is on. It gets the typed text and has to
 * return an array of entries with a code and a name.
 */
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
  title: '下拉列表',
  icon: 'icon iconfont qelu-common-biaodanzujian-xialakuang',
  field: '',
  options: controlOptions.select,
}

export const select = defineDesign({
  type: 'select',
  defaults,
  variants: pageInput(defaults, without(controlOptions.select, 'remotesearch')),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      content: [
        { label: '允许自定义项目', path: 'options.bcreate', editor: onOff() },
        remote,
        {
          label: '远程下拉项搜索',
          path: 'options.remotesearch',
          editor: onOff(),
          note: '需要在 "远程检索函数" 中定义返回数据项，返回显示对应绑定字段的对象数组',
        },
        ...formChoices(),
      ],
      entry,
    }),
    ...pageRows({ content: [remote, ...pageChoices], entry }),
  },
  events: { form: events },
})
