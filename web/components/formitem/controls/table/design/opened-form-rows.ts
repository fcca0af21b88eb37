/*
 * Makes the rows for opening a form from a link, as a dialog or a drawer. The caller's `isLink`
 * governs all of them, and `islink` then reveals the details. `dialogHeight` appears only in a
 * placeholder and sets no value.
 */
import { all, is, not, off, on, onlyWhen } from '@/components/designer/panel/conditions'
import { buttons, codeArea, onOff, type PanelRow, type RowCondition } from '@/components/designer/panel/rows'

const linked = on('islink')
const inDrawer = all(linked, is('wintype', 'draw'))
/**
 * Defined by negation, so an unset `wintype` counts as a dialog just like the empty text that its
 * button stores.
 */
const inDialog = all(linked, not(is('wintype', 'draw')))
/**
 * Full screen leaves width and height without a use, so both rows go away when it is on.
 */
const inSmallDialog = all(inDialog, off('fullscreen'))

/** The form that a link column or a link button opens for its row. */
export const openedFormRows = (isLink: RowCondition, dialogHeight: string): PanelRow[] => [
  { label: '单据联查', path: 'islink', editor: onOff(), when: isLink },
  ...onlyWhen(isLink, [
    {
      label: '窗口类型',
      path: 'wintype',
      editor: buttons(['', '弹窗'], ['draw', '侧边栏']),
      when: linked,
    },
    {
      label: '侧滑位置',
      path: 'drawposition',
      editor: buttons(['ltr', '左侧'], ['rtl', '右侧'], ['ttb', '上侧'], ['btt', '下侧']),
      when: inDrawer,
    },
    { label: '窗口大小', path: 'drawsize', placeholder: '默认70%', when: inDrawer },
    { label: '窗口标题', path: 'linktitle', when: linked },
    { label: '窗体ID', path: 'linkformid', when: linked },
    {
      label: '参数',
      path: 'linkpara',
      editor: codeArea(),
      note: '写法：{参数1:值,参数2:值}，可用参数 row[行数据]，该参数作为formpara参数传递到新窗体',
      placeholder: '打开该行的单据：{key:row.keyid}',
      when: linked,
    },
    { label: '框架内打开', path: 'newwin', editor: onOff(), when: linked },
    { label: '全屏显示', path: 'fullscreen', editor: onOff(), when: inDialog },
    { label: '窗体宽度', path: 'linkwidth', placeholder: '默认70%', when: inSmallDialog },
    { label: '窗体高度', path: 'linkheight', placeholder: `默认${dialogHeight}`, when: inSmallDialog },
  ]),
]
