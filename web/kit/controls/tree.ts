/*
 * Exports the Element Plus tree with its styles, and types for its handle and nodes.
 */
import 'element-plus/theme-chalk/el-checkbox.css'
import 'element-plus/theme-chalk/el-tree.css'
import './texts'
import type { TreeInstance } from 'element-plus/es/components/tree/index'

export { ElTree as KitTree } from 'element-plus/es/components/tree/index'
export type KitTreeHandle = TreeInstance
/**
 * Derived from `getNode`, without its null.
 */
export type KitTreeNode = Exclude<ReturnType<TreeInstance['getNode']>, null>
