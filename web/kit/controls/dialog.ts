import 'element-plus/theme-chalk/el-overlay.css'
import 'element-plus/theme-chalk/el-dialog.css'
import './texts'

export { ElDialog as KitDialog } from 'element-plus/es/components/dialog/index'

/** The focus goes to the box of a dialog that opens. With these attributes screen readers say which one it is. */
export const titledBox = (title: string) => ({ role: 'document', 'aria-label': title })
