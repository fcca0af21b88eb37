import 'element-plus/theme-chalk/el-switch.css'

export { ElSwitch as KitSwitch } from 'element-plus/es/components/switch/index'
