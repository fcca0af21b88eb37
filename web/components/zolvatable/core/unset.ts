import { isOn, type ControlDescriptor } from '@common/design'

/** What a pivoted grid, or a tree, needs before it shows any row. */
export function lacksPivot({ bpivot, pivotcol, pivotcol1 }: ControlDescriptor): string | undefined {
  return isOn(bpivot) && !(pivotcol && pivotcol1) ? '交叉列信息未设置' : undefined
}

export function treeLacks({ istree, keyfield, childrenfield }: ControlDescriptor): string[] {
  if (!isOn(istree)) return []
  return [...(keyfield ? [] : ['主键字段未设置']), ...(childrenfield ? [] : ['下级属性名称未设置'])]
}
