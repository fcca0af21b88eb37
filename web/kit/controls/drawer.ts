/*
 * Exports the Element Plus drawer with its styles, wrapped by `withKeptTab` for Tab and focus.
 */
import { ElDrawer } from 'element-plus/es/components/drawer/index'
import 'element-plus/theme-chalk/el-overlay.css'
import 'element-plus/theme-chalk/el-drawer.css'
import { withKeptTab } from './kept-tab'
import './texts'

export const KitDrawer = withKeptTab(ElDrawer)
