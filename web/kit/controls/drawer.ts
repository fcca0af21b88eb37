import 'element-plus/theme-chalk/el-overlay.css'
import 'element-plus/theme-chalk/el-drawer.css'
import './texts'

export { ElDrawer as KitDrawer } from 'element-plus/es/components/drawer/index'
