export { default as UserComponent } from './UserComponent.vue'
