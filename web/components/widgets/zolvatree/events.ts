import type { EventScript } from '@/lib/scripts/events'

/** The scripts of a tree's design. */
export const treeEvents = [
  {
    key: 'btnclick',
    click: true,
    method: 'btnclick1',
    params: ['btnname', 'node', 'data'],
    async: true,
    fault: '挂载树节点点击事件出错:',
  },
  {
    key: 'nodeclick',
    click: true,
    method: 'nodeclick1',
    params: ['data', 'node'],
    async: true,
    fault: '挂载树节点点击事件出错:',
  },
  {
    key: 'drangend',
    method: 'drangend',
    params: ['draggingNode', 'dropNode', 'dropType'],
    async: true,
    fault: '挂载树节点拖拽事件出错:',
  },
  {
    key: 'checkchange',
    method: 'checkchange',
    params: ['item', 'checked'],
    async: true,
    fault: '挂载树节点选择事件出错:',
  },
  {
    key: 'afterload',
    method: 'afterload1',
    params: ['item', 'checked'],
    async: true,
    fault: '挂载树加载后事件出错:',
  },
] as const satisfies readonly EventScript[]
