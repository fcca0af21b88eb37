import type { ControlDescriptor } from '@common/design'
import { findDesign } from '@/components/formitem/design'
import type { DesignerName } from '../core/control-design'

/** Gives what the palette of a designer offers of some types. Nobody writes into it: a drop takes a copy. */
export const offeredIn =
  (designer: DesignerName) =>
  (types: string): readonly ControlDescriptor[] =>
    types
      .trim()
      .split(/\s+/)
      .map((type) => {
        const design = findDesign(type, designer)
        if (!design) throw new Error(`The type ${type} has no design`)
        return design.defaults
      })

/** Rows of one to four columns. */
export const layoutRows: readonly ControlDescriptor[] = ['单列布局', '双列布局', '三列布局', '四列布局'].map(
  (title, index) => ({
    type: 'layout',
    title,
    icon: 'qelu-common-yingyongchengxu-xianxing',
    justify: '',
    align: 'middle',
    gutter: 0,
    cols: Array.from({ length: index + 1 }, () => ({ span: 24 / (index + 1), items: [] })),
  }),
)
