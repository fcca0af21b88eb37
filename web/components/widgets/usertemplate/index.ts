export { default as BuiltComponent } from './BuiltComponent.vue'
export { useRecord } from './use-record'
