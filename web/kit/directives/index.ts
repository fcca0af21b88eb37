export { dialogDrag, movableDialog } from './dialog-drag'
export { dragSize } from './drag-size'
