export { default as BuiltComponent } from './BuiltComponent.vue'
export { default as UserTemplate } from './UserTemplate.vue'
