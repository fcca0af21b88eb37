import 'element-plus/theme-chalk/el-overlay.css'
import 'element-plus/theme-chalk/el-dialog.css'
import './texts'

export { ElDialog as KitDialog } from 'element-plus/es/components/dialog/index'
