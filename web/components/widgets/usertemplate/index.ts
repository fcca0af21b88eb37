export { default as BuiltComponent } from './BuiltComponent.vue'
export { default as UserTemplate } from './UserTemplate.vue'
export { useRecord } from './use-record'
