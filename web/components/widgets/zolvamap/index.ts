export { default as ZolvaMap } from './ZolvaMap.vue'
