import 'element-plus/theme-chalk/el-input.css'
import './texts'

export { ElInput as KitInput } from 'element-plus/es/components/input/index'
