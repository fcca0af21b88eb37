export { default as SignButton } from './SignButton.vue'
