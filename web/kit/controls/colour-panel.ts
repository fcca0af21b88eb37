import 'element-plus/theme-chalk/el-color-picker-panel.css'
import 'element-plus/theme-chalk/el-input.css'
import './texts'

export { ElColorPickerPanel as KitColourPanel } from 'element-plus/es/components/color-picker-panel/index'
