import { reactive } from 'vue'
import { compileScript, type Script } from '@/lib/scripts/compile'
import { library } from '@/lib/scripts/library'
import type { LoginDescriptor } from './descriptor'

/** The designer's script, which runs as the control. */
export function compileAfterSignIn(config: LoginDescriptor, form?: object): Script | undefined {
  const control = reactive(Object.assign(Object.create(library) as object, { config, form }))
  const okclick = compileScript({
    owner: config.title || config.name || 'login',
    name: 'okclick',
    params: ['logininfo'],
    body: config.clickevent ?? '',
    async: true,
    host: control,
  })
  Object.assign(control, { okclick })
  return okclick
}
