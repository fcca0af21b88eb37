export { default as UserComponent } from './UserComponent.vue'
export { preloadUserComponent } from './definitions'
