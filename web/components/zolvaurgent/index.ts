export { default as Urgency } from './Urgency.vue'
