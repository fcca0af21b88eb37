/*
 * Describes a group of buttons to the designer for forms and portals. The buttons are kept in the
 * group's cols; the panel lists them so that one can be opened or removed, and the canvas draws
 * them in a wrapping row where each can be selected. Portals reuse the list row from the form
 * rows, so both edit the buttons alike.
 */
import { isOn } from '@common/design'
import { defineDesign } from '@/components/designer/core/control-design'
import {
  display,
  mobileHidden,
  namedSizes,
  nameRow,
  rowsAt,
  ownSizes,
  phoneSizes,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { buttons, list, onOff, type PanelRow } from '@/components/designer/panel/rows'
import { textOf } from '@/lib/format/text'
import { listAlone } from '../../design/preview'

const rows: readonly PanelRow[] = [
  nameRow,
  display,
  verticalAlign,
  {
    label: '宽度自动拉伸',
    path: 'autowidth',
    editor: onOff(),
    note: '移动端按钮在底部显示时，自动拉伸横向铺满',
  },
  { label: '紧凑显示', path: 'bcompact', editor: onOff(), note: 'PC端显示时，按钮之间紧靠显示' },
  mobileHidden,
  { label: '固钉', path: 'autofix', editor: onOff() },
  { label: '外边距', path: 'margin' },
  { label: '显示尺寸', path: 'size', editor: buttons(...ownSizes) },
  { label: '显示尺寸-移动端', path: 'size1', editor: buttons(...phoneSizes) },
  {
    path: 'cols',
    editor: list({
      link: {
        // A button without a text is listed by its title, so that its line isn't blank.
        text: ({ text: caption, title }) => textOf(caption || title),
        // Its own properties take the place of the group's.
        open: (button, _index, panel) => panel.form.doSelect(button),
      },
      // As the canvas asks about each of its controls.
      confirm: '确认要删除组件吗',
    }),
  },
]

/**
 * Takes the cols row from the form rows by its path; renaming that path there means renaming it
 * here.
 */
const portalRows: readonly PanelRow[] = [
  display,
  mobileHidden,
  { label: '显示尺寸', path: 'size', editor: buttons(...namedSizes) },
  ...rowsAt(rows, 'cols'),
]

/** Each button can be selected; they have no handles of their own. */
const buttonList = listAlone((item) => ({
  buttonsOf: item,
  style: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: isOn(item.config.bcompact) ? '0' : 'var(--space-2)',
    marginBottom: 'var(--space-3)',
  },
}))

/**
 * The group starts empty, and what is added to it lands in cols.
 */
export const btngroup = defineDesign({
  type: 'btngroup',
  defaults: {
    title: '按钮组',
    icon: 'icon iconfont qelu-common-fenzuguanli',
    size: 'mini',
    cols: [],
  },
  preview: { component: buttonList },
  rows: { form: rows, portal: portalRows },
})
