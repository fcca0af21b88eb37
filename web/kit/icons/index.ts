/** The icons of the client's own pages. Designs name theirs by class (`iconClass` in the kit's words). */
export * from '@element-plus/icons-vue'
