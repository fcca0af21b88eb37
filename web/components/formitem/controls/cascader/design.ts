/*
 * Describes the cascader to the designer by putting its own content rows into the rows common to
 * inputs. Forms choose their source with other rows than portal pages and big screens do.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { onOff, type PanelRow } from '@/components/designer/panel/rows'
import { formSource, pageSource } from '../../design/choice-rows'
import { inputRows, noBox } from '../../design/input-rows'

/**
 * Added after the source rows for forms and big screens; portal pages do without them.
 */
const levels: readonly PanelRow[] = [
  { label: '子项集合名称:', path: 'options.childrenname' },
  { label: '允许多选', path: 'options.multisel', editor: onOff() },
  { label: '显示折叠', path: 'options.collapse', editor: onOff() },
  { label: '面板显示', path: 'options.ispanel', editor: onOff() },
]
/**
 * Only portal pages and big screens get these states; forms keep what inputRows gives by itself.
 */
const { states } = noBox

export const cascader = defineDesign({
  type: 'cascader',
  defaults: {
    title: '下拉级联',
    icon: 'icon iconfont qelu-common-biaodanzujian-xialakuang',
    field: '',
    options: controlOptions.cascader,
  },
  preview: { labelled: true },
  rows: {
    form: inputRows('form', { content: [...formSource, ...levels] }),
    portal: inputRows('portal', { content: pageSource, states }),
    screen: inputRows('screen', { content: [...pageSource, ...levels], states }),
  },
})
