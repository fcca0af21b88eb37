export { default as ZolvaTree } from './ZolvaTree.vue'
