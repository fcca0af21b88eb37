export { dialogDrag, movableDialog } from './dialog-drag'
export { dragSize, type DragSizeOptions } from './drag-size'
