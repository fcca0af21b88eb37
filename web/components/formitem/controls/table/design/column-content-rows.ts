/*
 * Lists the setting rows for columns that show links, templates or elements in place of a plain
 * value. The column's kind picks the group, and within it a switch such as `islink` or
 * `istemplate` decides which rows follow. The caller passes in the element list, so different
 * dialogs can offer different elements.
 */
import { buttonKinds } from '@/components/designer/panel/common-rows'
import { all, off, on } from '@/components/designer/panel/conditions'
import {
  action,
  buttons,
  list,
  onOff,
  type ListEditor,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { custom, kind, link } from './column-kinds'
import { codedField } from './fields'
import { openedFormRows } from './opened-form-rows'
import { openRowTemplate } from '@/components/designer/panel/row-template'

/**
 * A custom column shows either a template or a list of elements; with `istemplate` on, the
 * elements and their layout rows give way to the template button.
 */
const withElements = all(custom, off('istemplate'))

/**
 * Shared by expand columns and custom ones, which both keep their template under `template`.
 */
const templateButton = action(
  '设置模板',
  (column, panel) => openRowTemplate(column, 'template', panel),
  'template',
)

/** What columns show that are more than a value: links, templates, buttons and other elements. */
export const columnContentRows = (elements: ListEditor): readonly PanelRow[] => [
  {
    label: '显示类型',
    path: 'csstype',
    editor: buttons(...buttonKinds, ['', '无']),
    when: link,
  },
  { label: '绑定字段', path: 'field', editor: codedField(), when: link },
  ...openedFormRows(link, '600px'),
  {
    label: '虚拟按钮名称',
    path: 'linkbtnname',
    note: '点击事件在“自定义列按钮点击”事件中定义，此按钮名称对应事件中的name参数',
    when: all(link, off('islink')),
  },

  { path: 'template', editor: templateButton, when: kind('expand') },
  { label: '模板显示:', path: 'istemplate', editor: onOff(), when: custom },
  { path: 'template', editor: templateButton, when: all(custom, on('istemplate')) },
  { path: 'options.custom', editor: list(elements), when: withElements },
  { label: '内容盒子布局(移动)', path: 'isflex', editor: onOff(), when: withElements },
  {
    label: '水平对齐方式',
    path: 'justify',
    editor: buttons(
      ['flex-start', '左对齐'],
      ['center', '居中对齐'],
      ['flex-end', '右对齐'],
      ['space-between', '两端对齐'],
      ['space-around', '空白围绕'],
      ['stretch', '填充'],
    ),
    when: all(withElements, on('isflex')),
  },
]
