import type { Component } from 'vue'
import { isOn, type TableDescriptor } from '@common/design'
import { buttonClass } from '@/kit/controls/button-look'
import { withUnit } from '@/kit/design-values'
import { Chart, CircleMinus, CirclePlus, Copy, Edit, Groups, Unfold } from '@/kit/icons'
import { textOf } from '@/lib/format/text'

interface Tool {
  text: string
  look: (string | false)[]
  icon?: Component
  /** Stands at the right edge. */
  atEnd?: boolean
  margin?: string
}

const ends: Record<string, readonly [text: string, icon?: Component]> = {
  isgroup: ['分组显示', Groups],
  mdrep: ['多维分析', Chart],
  batchedit: ['批改', Edit],
  bshowall: ['全部显示', Unfold],
  export: ['导出'],
}

/** The buttons above a grid's rows. */
export function previewTools(config: TableDescriptor): Tool[] {
  const { addrow, copyrow, btns, toolbardeep } = config
  const gridType = config.toolbartype || 'primary'
  const small = (type: unknown, plain = true) => buttonClass({ type, size: 'mini', plain })
  const own = (Array.isArray(btns) ? btns : []) as Record<string, unknown>[]
  const rowTools: Tool[] = isOn(addrow)
    ? [
        { text: '', icon: CirclePlus, look: small('primary', !toolbardeep) },
        { text: '', icon: CircleMinus, look: small('danger', !toolbardeep) },
      ]
    : []
  const ownTools = own.map(({ btntitle, type, size = 'mini', plain, margin }) => ({
    text: textOf(btntitle),
    look: buttonClass({ type: type || gridType, size, plain: isOn(plain) }),
    margin: withUnit(margin) || undefined,
  }))
  const endTools = Object.entries(ends)
    .filter(([setting]) => isOn(config[setting]))
    .map(([, [text, icon]]) => ({ text, icon, look: small('primary'), atEnd: true }))
  // The copy button alone makes no bar.
  if (!rowTools.length && !ownTools.length && !endTools.length) return []
  const copy = isOn(copyrow) ? [{ text: '', icon: Copy, look: small(gridType) }] : []
  return [...rowTools, ...copy, ...ownTools, ...endTools]
}
