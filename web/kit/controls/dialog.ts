/*
 * Exports the Element Plus dialog with its styles, wrapped by `withKeptTab` for Tab and focus.
 */
import { ElDialog } from 'element-plus/es/components/dialog/index'
import 'element-plus/theme-chalk/el-overlay.css'
import 'element-plus/theme-chalk/el-dialog.css'
import { withKeptTab } from './kept-tab'
import './texts'

export const KitDialog = withKeptTab(ElDialog)
