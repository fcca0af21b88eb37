import 'element-plus/theme-chalk/el-button.css'

export { ElButton as KitButton } from 'element-plus/es/components/button/index'
