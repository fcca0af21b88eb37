import type { EventRow } from '@/components/designer/panel/rows'

/** The scripts of a whole form. */
export const formEvents: readonly EventRow[] = [
  { key: 'headChange', label: '表头值变更事件', title: '表头值变更,参数:field(字段名),value(值)' },
  {
    key: 'onappmsg',
    label: 'App消息事件',
    title: 'App消息事件，参数 data(字符串类型，通过eval转为对象)',
  },
  { key: 'serialevent', label: '串口消息事件', title: '串口消息事件，参数 data(字符串)' },
  { key: 'aftervoucherload', label: '单据数据加载事件', title: '单据数据加载后，参数 keyid' },
  {
    key: 'beforevoucherinit',
    label: '窗体格式加载前事件(窗体自定义变量初始化)',
    title: '窗体格式加载前',
  },
  { key: 'aftervoucherinit', label: '窗体格式加载后事件', title: '窗体格式加载后' },
  { key: 'loginfail', label: '登陆失败事件', title: '登陆失败,参数openid,' },
  { key: 'afterlistload', label: '列表数据加载事件', title: '列表数据加载后，参数 gridname' },
  { key: 'afterapproved', label: '单据审批后事件', title: '单据审批后,参数 voucherno,keyid,status' },
  { key: 'afterredirect', label: '审批转发后事件', title: '审批转发后,参数 voucherno,keyid' },
  { key: 'afterapprovadd', label: '审批加签后事件', title: '审批加签后,参数 voucherno,keyid,addtype' },
  { key: 'pdascan', label: 'PDA扫码事件', title: 'PDA扫码事件,参数 barcode' },
]
