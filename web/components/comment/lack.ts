import type { ControlDescriptor } from '@common/design'

/** The setting without which comments belong to nothing. */
export function missingSetting({ field, target }: ControlDescriptor): string | undefined {
  if (!field) return '评论组件未设置绑定字段'
  return target ? undefined : '评论组件未设置类型名称'
}
