import { watch } from 'vue'
import { isOn, type FormSettings } from '@common/design'
import { md5 } from '@/lib/format/digest'
import { alertBox } from '@/lib/messages'
import { compileScript, type Script } from '@/lib/scripts/compile'
import type { Host } from './host'
import { enterScanner } from './scanner'

interface FormScript {
  /** The member of the host that the script becomes. */
  member: string
  params?: readonly string[]
  /** The script gives its answer at once. */
  sync?: true
  /** What the user reads, in front of the reason, when the text is no script. */
  fault: string
}

/** A form's event scripts by their keys in its settings, in the order in which they are made. */
const formScripts = {
  beforevoucherinit: { member: 'beforeFormInit', fault: '窗体格式加载前代码错误:' },
  beforedestroy: { member: 'beforedestroy', fault: '窗体销毁前代码错误:' },
  loginfail: { member: 'loginfail', params: ['openid'], fault: '登陆失败代码错误:' },
  aftervoucherload: { member: 'afterVoucherLoad', params: ['keyid'], fault: '单据加载后代码错误:' },
  serialevent: { member: 'serialEvent', params: ['data'], fault: '串口消息代码错误:' },
  afterapproved: {
    member: 'afterApproved',
    params: ['voucherno', 'keyid', 'status'],
    sync: true,
    fault: '单据审批后代码错误:',
  },
  aftervoucherinit: { member: 'afterFormInit', fault: '窗体格式加载后代码错误:' },
  afterredirect: {
    member: 'afterRedirect',
    params: ['voucherno', 'keyid'],
    sync: true,
    fault: '审批转发后代码错误:',
  },
  afterapprovadd: {
    member: 'afterApprovAdd',
    params: ['voucherno', 'keyid', 'addtype'],
    sync: true,
    fault: '审批加签后代码错误:',
  },
  afterlistload: { member: 'afterListLoad', params: ['gridname'], fault: '列表加载后代码错误:' },
  headChange: {
    member: 'valueChanged1',
    params: ['field', 'value'],
    fault: '表头值变更自定义代码错误:',
  },
  onappmsg: { member: 'onAppMsg', params: ['data'], fault: 'APP消息代码错误:' },
} as const satisfies Record<string, FormScript>

export type FormScriptKey = keyof typeof formScripts

/** What has to be there before the rest of the form is. */
const firstKeys: readonly FormScriptKey[] = ['beforevoucherinit', 'beforedestroy', 'loginfail']

/** Gives the host the form's script of that key; a text that is no script is shown and left out. */
export function addFormScript(host: Host, settings: FormSettings, key: FormScriptKey): void {
  const { member, fault, params, sync }: FormScript = formScripts[key]
  addScript(host, { name: member, body: settings[key], fault, ...(params && { params }), sync })
}

/** All that a form's settings make happen later: scanned codes, watches and the other event scripts. */
export function addLaterScripts(host: Host, settings: FormSettings): void {
  const onScan = made(host, {
    name: 'pdascan',
    body: settings.pdascan,
    params: ['barcode'],
    sync: true,
    fault: '扫码事件代码错误:',
  })
  if (onScan) enterScanner(host, onScan)
  addWatches(host, settings.watchs)
  for (const key of Object.keys(formScripts) as FormScriptKey[]) {
    if (!firstKeys.includes(key)) addFormScript(host, settings, key)
  }
}

interface HostScript {
  name: string
  body: unknown
  params?: readonly string[]
  sync?: boolean | undefined
  fault: string
}

/** Makes a stored text a member of the host, as which it runs. */
export function addScript(host: Host, source: HostScript): void {
  const script = made(host, source)
  if (script) Object.assign(host, { [source.name]: script })
}

function made(host: Host, { name, body, params = [], sync, fault }: HostScript): Script | undefined {
  if (typeof body !== 'string' || !body) return undefined
  return compileScript({
    owner: host.controls.form.title || host.formid,
    name,
    params,
    body,
    async: !sync,
    host,
    onCompileError: ({ message }) => void alertBox(fault + message),
  })
}

/** Runs a script whenever something in the host changes. */
interface FormWatch {
  /** Paths from the host on, joined by ",". */
  field?: string
  code?: string
  deep?: unknown
}

function addWatches(host: Host, watches: unknown): void {
  if (!Array.isArray(watches)) return
  for (const { field = '', code, deep } of watches as FormWatch[]) {
    const name = 'watch_' + md5(field)
    const params = ['newvalue', 'oldvalue']
    const script = made(host, { name, body: code, params, sync: true, fault: `监听[${field}]代码错误:` })
    if (!script) continue
    // Scripts call a watch by its name; of several on one field the first has it.
    if (!(name in host)) Object.assign(host, { [name]: script })
    const paths = field.split(',').flatMap((path) => path.trim() || [])
    host.scope.run(() => {
      for (const path of paths) {
        watch(
          () => valueAt(host, path),
          (value, before) => void script(value, before),
          { deep: isOn(deep) },
        )
      }
    })
  }
}

function valueAt(host: Host, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>(
      (value, name) =>
        typeof value === 'object' && value !== null ? Reflect.get(value, name, value) : undefined,
      host,
    )
}
