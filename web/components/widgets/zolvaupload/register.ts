import { say } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { alertBox, toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import type { Host } from '@/components/host'
import { enterUpload } from '@/components/host/record/uploads'
import { enterRule } from './rule'
import type { Upload } from './upload'

/** Lets the host and scripts find a control. The function that it returns is for the control's end. */
export function register(
  host: Host,
  upload: Upload,
  { isDesigned, isOfRecord }: { isDesigned: boolean; isOfRecord: boolean },
): () => void {
  const { config, settings } = upload
  const { name = '', title = '', field = '', key = '' } = config
  if (!settings.isClass && !field) {
    toast.warning(asMarkup(`${getLang('附件组件')}[${title}]${getLang('未设置绑定字段')}`))
  }
  const pageName = `upload_${key}`
  Reflect.set(window, pageName, upload)
  const leavePage = () => {
    // The phone app still has to answer here.
    if (upload.sending.some(({ isWithApp, fault }) => isWithApp && !fault)) return
    // A form that was opened later may have a control of the same key.
    if (Reflect.get(window, pageName) === upload) Reflect.deleteProperty(window, pageName)
  }
  if (isDesigned) return leavePage

  const leaveRecord = isOfRecord ? enterUpload(host, upload) : () => {}
  const leave = () => {
    leavePage()
    leaveRecord()
  }
  // All lines have controls of the same name.
  if (upload.row) return leave

  const { classCode, className } = settings
  if (!settings.isClass) {
    host.attachment[`upload_${name}`] = upload
  } else {
    if (!classCode !== !className) {
      void alertBox(say`附件[${name}]分类编号或者分类名称未设定`)
    }
    host.attachment[`upload_${classCode || 'file'}`] = upload
  }

  const dropRule = enterRule(host, config)
  return () => {
    leave()
    dropRule()
  }
}
