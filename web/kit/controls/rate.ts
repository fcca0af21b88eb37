import 'element-plus/theme-chalk/el-rate.css'

export { ElRate as KitRate } from 'element-plus/es/components/rate/index'
