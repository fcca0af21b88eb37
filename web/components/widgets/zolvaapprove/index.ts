export { default as ApprovalCard } from './ApprovalCard.vue'
export { default as TaskCard } from './TaskCard.vue'
