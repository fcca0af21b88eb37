export { default as ZolvaSearchButton } from './ZolvaSearchButton.vue'
