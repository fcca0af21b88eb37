import 'element-plus/theme-chalk/el-input.css'
import 'element-plus/theme-chalk/el-button.css'
import 'element-plus/theme-chalk/el-checkbox.css'
import 'element-plus/theme-chalk/el-checkbox-group.css'
import 'element-plus/theme-chalk/el-transfer.css'
import './texts'

export { ElTransfer as KitTransfer } from 'element-plus/es/components/transfer/index'
