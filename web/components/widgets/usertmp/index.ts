export { default as UserComponent } from './UserComponent.vue'
export { definitionOf } from './definitions'
