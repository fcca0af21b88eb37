import type { ComponentDefinition, ScriptEntry } from '@common/wire/user-component'

/** A component's definition as its designer holds it: every text is there. */
export type EditedDefinition = Required<ComponentDefinition>

export const newDefinition = (): EditedDefinition => ({
  title: '',
  html: '',
  data: '',
  created: '',
  mounted: '',
  methods: [],
  cssname: '',
  compcss: '',
})

export const newEntry = (type: string): ScriptEntry => ({ funname: '', para: '', body: '', type })

/** Why the definition can't be saved. */
export function faultOf({ methods, html }: EditedDefinition): string | undefined {
  const lacksName = (kind: string) => methods.some(({ type, funname }) => type === kind && !funname)
  if (lacksName('method')) return '方法名称不能为空'
  if (lacksName('watch')) return '监听属性名称不能为空'
  return html ? undefined : 'HTML不能为空'
}
