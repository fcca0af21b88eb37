import 'element-plus/theme-chalk/el-date-picker-panel.css'
import 'element-plus/theme-chalk/el-input.css'
import 'element-plus/theme-chalk/el-button.css'
import './texts'

export { ElDatePickerPanel as KitDatePanel } from 'element-plus/es/components/date-picker-panel/index'
