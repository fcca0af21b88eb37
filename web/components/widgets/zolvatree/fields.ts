import type { ControlDescriptor } from '@common/design'

/** The fields of a row that a tree is made of. */
export interface RowFields {
  valuename: string
  labelname: string
  childrenname: string
}

export function fieldsOf({ options = {} }: ControlDescriptor): RowFields {
  const { valuename = 'value', labelname = 'label', childrenname = 'children' } = options
  return {
    valuename: String(valuename),
    labelname: String(labelname),
    childrenname: String(childrenname),
  }
}

/** What the settings of a tree lack, as its user reads it. */
export function lacksOf(config: ControlDescriptor): string[] {
  const { valuename, labelname, childrenname } = fieldsOf(config)
  const { blazy, levelflagname } = config.options ?? {}
  const lacks = [
    [!valuename, '树形控件value字段未设置'],
    [!labelname, '树形控件label字段未设置'],
    [!childrenname, '树形控件子项属性名未设置'],
    [blazy && !levelflagname, '树形控件设置为懒加载，但[末级标识字段]未设置'],
  ] as const
  return lacks.flatMap(([isMissing, text]) => (isMissing ? [text] : []))
}
