export { hasTools } from './settings'
