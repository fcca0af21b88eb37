import type { EventScript } from '@/lib/scripts/events'

/** The scripts of an upload control's design. */
export const uploadEvents = [
  {
    key: 'uploadevent',
    method: 'afterupload',
    params: ['file', 'fileList', 'fileCount'],
    async: true,
    fault: '挂载附件[{name}]上传后事件出错:',
  },
  {
    key: 'clickevent',
    click: true,
    method: 'itemclick',
    params: ['data'],
    fault: '挂载附件[{name}]点击事件出错:',
  },
  {
    key: 'delevent',
    method: 'afterdelete',
    params: ['file', 'fileList', 'classcode'],
    async: true,
    fault: '挂载附件[{name}]删除后事件出错:',
  },
  {
    key: 'beforedelevent',
    method: 'beforedelete',
    params: ['file', 'fileList', 'classcode'],
    fault: '挂载附件[{name}]删除前事件出错:',
  },
] as const satisfies readonly EventScript[]
