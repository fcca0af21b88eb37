/*
 * Shows one company's departments in three layouts: as a tree from the top, by force with node
 * templates, and from the centre with nodes built by a script. Each later sample spreads `config`
 * and overrides what differs, its key included.
 */
import type { Sample } from '../sample'

const config = {
  type: 'orgrelation',
  key: 'o1',
  name: 'orgrelation_1',
  datasource: 'departments',
  idfield: 'code',
  textfield: 'name',
  itemsfield: 'children',
  clickevent: 'console.info(nodeid, nodedata)',
  height: '420px',
  layoutname: 'tree',
  from: 'top',
  holderpos: 'bottom',
  funpoint: 'tb',
  lineshape: 4,
  nodeshape: 1,
  linecolor: 'rgba(0, 186, 189, 1)',
  nodecolor: 'rgba(0, 206, 209, 1)',
  fontcolor: '#ffffff',
  linewidth: 1,
  minwidth: 100,
  maxwidth: 200,
  minheight: 100,
  maxheight: 200,
  autorefresh: true,
  nodecolorfiled: 'colour',
  nodeexpandfiled: 'open',
  linetextfield: 'role',
}

/**
 * Holds the odd cases: 121 has no role, 12 has `open` '0', 113 has markup in its name and 1211
 * lies four levels deep.
 */
const departments = [
  {
    code: 1,
    name: '海川贸易有限公司',
    colour: '#1f5fd0',
    children: [
      {
        code: 11,
        name: '销售部',
        role: '李明',
        children: [
          { code: 111, name: '华东区', role: '王芳' },
          { code: 112, name: '华南区', role: '陈静' },
          { code: 113, name: '<b>海外</b>业务', role: '周杰' },
        ],
      },
      {
        code: 12,
        name: '采购部',
        role: '孙悦',
        open: '0',
        children: [
          { code: 121, name: '原料组', children: [{ code: 1211, name: '仓库' }] },
          { code: 122, name: '设备组' },
        ],
      },
      { code: 13, name: '财务部', role: '张伟' },
    ],
  },
]

/**
 * The node script fails for node 12 on purpose, while the other nodes get markup. Its
 * `${nodedata.name}` stands in a single-quoted string, so it is filled in when the script runs,
 * not here. The line break in it ends the `throw` and must stay. The second root is added to a
 * copy of the list.
 */
export const samples: Sample[] = [
  { config, remotedata: { departments } },
  {
    config: {
      ...config,
      title: 'force, template, miniature',
      key: 'o2',
      layoutname: 'force',
      lineshape: 1,
      funpoint: 'border',
      miniview: true,
      usetemplate: true,
      nodetemplate: '<b>{{ nodedata.name || nodeid }}</b><br>{{ nodedata.role }}',
    },
    remotedata: { departments },
  },
  {
    config: {
      ...config,
      title: 'centre, nodes by script, two roots',
      key: 'o3',
      layoutname: 'center',
      lineshape: 1,
      funpoint: 'border',
      nodehtmlevent:
        'if (nodedata.code === 12) throw Error("on purpose")\nreturn `<div style="padding: 4px 8px"><b>${nodedata.name}</b></div>`',
    },
    remotedata: { departments: [...departments, { code: 2, name: '供应链公司' }] },
  },
]
