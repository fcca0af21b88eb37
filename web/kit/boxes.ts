import { ElMessageBox } from 'element-plus/es/components/message-box/index'
import { ElNotification } from 'element-plus/es/components/notification/index'
import 'element-plus/theme-chalk/el-button.css'
import 'element-plus/theme-chalk/el-message-box.css'
import 'element-plus/theme-chalk/el-notification.css'
import 'element-plus/theme-chalk/el-overlay.css'
import { h } from 'vue'
import type { MessageType, Question } from './feedback'

const customClass = 'plain-text'
/** The kit would close a box with every new address, and its caller would wait for the answer for ever. */
const closeOnHashChange = false

export function ask(
  { text, title, ok, cancel, isRisky }: Question,
  over: Promise<unknown>,
): Promise<boolean> {
  const message = (actions: { cancel: () => void }) => {
    void over.then(actions.cancel)
    return h('p', text)
  }
  return ElMessageBox.confirm(message, title, {
    type: 'warning',
    confirmButtonText: ok,
    cancelButtonText: cancel,
    autofocus: !isRisky,
    closeOnClickModal: false,
    customClass,
    closeOnHashChange,
  }).then(
    () => true,
    () => false,
  )
}

export async function tell(text: string, ok: string): Promise<void> {
  await ElMessageBox.alert(text, {
    confirmButtonText: ok,
    showClose: false,
    closeOnPressEscape: true,
    customClass,
    closeOnHashChange,
  }).catch(() => undefined)
}

/** What stands in the corner, by its text: it is not said twice. */
const notes = new Map<string, () => void>()

export function note(options: {
  title: string
  message: string
  dangerouslyUseHTMLString: boolean
  type: MessageType
  duration: number
  customClass: string
}): void {
  // Away from the header, whose menus people use while notes come in. Phones have their buttons at the foot.
  const place = matchMedia('(width < 768px)').matches
    ? ({ position: 'top-right', offset: 96 } as const)
    : ({ position: 'bottom-right' } as const)
  const text = `${options.title}\n${options.message}`
  notes.get(text)?.()
  const { close } = ElNotification({
    ...options,
    showClose: false,
    customClass: `${customClass} ${options.customClass}`,
    onClose: () => notes.get(text) === close && notes.delete(text),
    ...place,
  })
  notes.set(text, close)
}
