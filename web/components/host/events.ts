import type { EventMethods, EventScript } from '@/lib/scripts/events'

/** Runs before the host has its design. */
export const beforeInitEvent = {
  key: 'beforevoucherinit',
  method: 'beforeFormInit',
  async: true,
  forLife: true,
  fault: '窗体格式加载前代码错误:',
} as const satisfies EventScript

/** What has to be there before the rest of the form is. */
export const earlyFormEvents = [
  { key: 'beforedestroy', method: 'beforedestroy', async: true, fault: '窗体销毁前代码错误:' },
  { key: 'loginfail', method: 'loginfail', params: ['openid'], async: true, fault: '登陆失败代码错误:' },
] as const satisfies readonly EventScript[]

export const laterFormEvents = [
  {
    key: 'aftervoucherload',
    method: 'afterVoucherLoad',
    params: ['keyid'],
    async: true,
    fault: '单据加载后代码错误:',
  },
  { key: 'serialevent', method: 'serialEvent', params: ['data'], async: true, fault: '串口消息代码错误:' },
  {
    key: 'afterapproved',
    method: 'afterApproved',
    params: ['voucherno', 'keyid', 'status'],
    fault: '单据审批后代码错误:',
  },
  {
    key: 'aftervoucherinit',
    method: 'afterFormInit',
    async: true,
    forLife: true,
    fault: '窗体格式加载后代码错误:',
  },
  {
    key: 'afterredirect',
    method: 'afterRedirect',
    params: ['voucherno', 'keyid'],
    fault: '审批转发后代码错误:',
  },
  {
    key: 'afterapprovadd',
    method: 'afterApprovAdd',
    params: ['voucherno', 'keyid', 'addtype'],
    fault: '审批加签后代码错误:',
  },
  {
    key: 'afterlistload',
    method: 'afterListLoad',
    params: ['gridname'],
    async: true,
    fault: '列表加载后代码错误:',
  },
  {
    key: 'headChange',
    method: 'valueChanged1',
    params: ['field', 'value'],
    async: true,
    fault: '表头值变更自定义代码错误:',
  },
  { key: 'onappmsg', method: 'onAppMsg', params: ['data'], async: true, fault: 'APP消息代码错误:' },
] as const satisfies readonly EventScript[]

/** The scripts of a form's design, as members of its host. */
export type FormScripts = EventMethods<
  [typeof beforeInitEvent, ...typeof earlyFormEvents, ...typeof laterFormEvents]
>

/** Takes what a hardware scanner has read. */
export const scanEvent: EventScript = {
  key: 'pdascan',
  method: 'pdascan',
  params: ['barcode'],
  fault: '扫码事件代码错误:',
}

/** Of an entry of a form's `watchs`; "{digest}" is the MD5 of its field. */
export const watchEvent: EventScript = {
  key: 'code',
  method: 'watch_{digest}',
  params: ['newvalue', 'oldvalue'],
  fault: '监听[{field}]代码错误:',
}

/** Of a data set of the kind "script". Who loads it tells what it throws, and takes away what answers another question. */
export const dataSetEvent: EventScript = {
  key: 'Script',
  method: 'script_{DsCode}',
  params: ['para'],
  async: true,
  throws: true,
  fault: '数据集[{DsCode}]代码错误:',
}
