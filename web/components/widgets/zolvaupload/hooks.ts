import type { ControlDescriptor } from '@common/design'
import { designScript } from '@/lib/scripts/design-script'
import type { FileEntry } from './entries'

/** The scripts of a design, as methods of the control. */
export interface UploadHooks {
  afterupload?(file: FileEntry, fileList: FileEntry[], fileCount: number): unknown
  /** False keeps the file from being shown. */
  itemclick?(data: FileEntry): unknown
  afterdelete?(file: FileEntry, fileList: FileEntry[], classcode: string): unknown
  /** False keeps the file. */
  beforedelete?(file: FileEntry, fileList: FileEntry[], classcode: string): unknown
}

const removal = ['file', 'fileList', 'classcode']

const events: { key: string; method: keyof UploadHooks; params: string[]; title: string; async?: boolean }[] =
  [
    {
      key: 'uploadevent',
      method: 'afterupload',
      params: ['file', 'fileList', 'fileCount'],
      title: '上传后事件',
      async: true,
    },
    { key: 'clickevent', method: 'itemclick', params: ['data'], title: '点击事件' },
    { key: 'delevent', method: 'afterdelete', params: removal, title: '删除后事件', async: true },
    { key: 'beforedelevent', method: 'beforedelete', params: removal, title: '删除前事件' },
  ]

/** Makes the methods. A broken script is shown to the user and leaves the others as they are. */
export function addHooks(control: UploadHooks, config: ControlDescriptor): void {
  for (const { key, method, params, title, async } of events) {
    const script = designScript(config[key], {
      owner: config.name ?? 'upload',
      name: method,
      params,
      async,
      host: control,
      fault: `挂载附件[${config.name ?? ''}]${title}出错:`,
      onError: (error) => console.error(`附件[${config.name ?? ''}]${title}执行错误`, error),
    })
    if (script) control[method] = script
  }
}
