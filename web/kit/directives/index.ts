export { dialogDrag, movableDialog, titledBox } from './dialog-drag'
export { dragSize } from './drag-size'
