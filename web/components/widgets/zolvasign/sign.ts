import { reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { designScript } from '@/lib/scripts/design-script'
import { library } from '@/lib/scripts/library'
import type { Host } from '@/components/host'

/** What the script of a signature control runs as. */
export interface SignControl {
  readonly form: Host | null
  readonly config: ControlDescriptor
  /** The design's script: it says where the picture goes. */
  sign_click?(imgdata: string): unknown
}

export function createSign(form: Host | null, config: ControlDescriptor): SignControl {
  const plain: object = Object.assign(Object.create(library) as object, { form, config })
  const control = reactive(plain) as SignControl
  const { signedevent, name = '' } = config
  control.sign_click = designScript(signedevent, {
    owner: name,
    name: 'sign_click',
    params: ['imgdata'],
    async: true,
    host: control,
    fault: `挂载签名[${name}]签名完成事件出错:`,
  })
  return control
}
