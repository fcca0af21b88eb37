interface PartKind {
  /** What designers choose it by. */
  name: string
  /** It shows the value of a field, by which people know its column. */
  isValue?: true
}

/** What custom columns consist of. How each part is drawn stands in `zolvatable/view/custom-cell.ts`. */
export const partKinds = {
  button: { name: '按钮' },
  tag: { name: '标签', isValue: true },
  link: { name: '超链接' },
  linkbutton: { name: '超链接按钮', isValue: true },
  icon: { name: '图标' },
  proccess: { name: '进度条', isValue: true },
  rate: { name: '评分', isValue: true },
  image: { name: '图片' },
} satisfies Record<string, PartKind>

export type PartKindName = keyof typeof partKinds

export const partKind = (type: unknown): PartKind | undefined =>
  Object.hasOwn(partKinds, String(type)) ? partKinds[type as PartKindName] : undefined
