/** Templates may use any control of the kit by its tag. */
import 'element-plus/dist/index.css'

// The kit's own bundle: sharing its modules would bring much of them to every page.
export * as controls from 'element-plus/dist/index.full.min.mjs'
