export type DesignKind =
  | 'form'
  | 'component'
  | 'data'
  | 'part'
  | 'screen'
  | 'approval'
  | 'process'
  | 'task'
  | 'map'
  | 'rules'
  | 'frame'

interface DesignKindEntry {
  title: string
  /** The designer's page, and the parameter of its address that names the design. */
  page: string
  parameter: string
  /**
   * What a new one is asked for before its designer opens; one that is asked for no code gets a random one. Without a
   * list, none is begun by itself.
   */
  begins?: readonly ('code' | 'title' | 'model')[]
  /** What stands around everybody's work is listed for administrators alone. */
  forAdmins?: boolean
}

/** What designers make, in the order in which its list offers it. */
export const designKinds: Record<DesignKind, DesignKindEntry> = {
  form: { title: '窗体', page: 'formdesign', parameter: 'formid', begins: [] },
  component: { title: '自定义组件', page: 'usertmp', parameter: 'formid', begins: [] },
  data: { title: '门户页面', page: 'pdesign', parameter: 'formid', begins: [] },
  part: { title: '数据部件', page: 'partdesign', parameter: 'formid', begins: ['title'] },
  screen: { title: '大屏', page: 'scdesign', parameter: 'formid', begins: [] },
  // Every data model whose records are approved has one, drawn or not.
  approval: { title: '审批流程', page: 'workflow', parameter: 'voucherno' },
  process: { title: '数据处理流程', page: 'etl', parameter: 'code', begins: ['code', 'title'] },
  task: { title: '任务流', page: 'taskflow', parameter: 'code', begins: ['code', 'title'] },
  map: { title: '业务流程图', page: 'buflow1', parameter: 'flowcode', begins: ['code', 'title'] },
  rules: {
    title: '业务规则流程',
    page: 'srvrule',
    parameter: 'flowcode',
    begins: ['code', 'title', 'model'],
  },
  frame: {
    title: '主框架',
    page: 'mainformset',
    parameter: 'key',
    begins: ['code', 'title'],
    forAdmins: true,
  },
}

export const designStates = { suspended: '已停用', undrawn: '未设计', saved: '已保存', published: '已发布' }

export function designerAddress(kind: DesignKind, code: string): string {
  const { page, parameter } = designKinds[kind]
  return `#/${page}?${parameter}=${encodeURIComponent(code)}`
}

/** A line of the list. */
export interface ListedDesign {
  kind: DesignKind
  code: string
  title: string
  state: keyof typeof designStates | ''
  /** Who saved it last, and when; nobody yet where it came with the company. */
  saver: string
  saved: string
  /** Who is working on it. */
  holder: string
}

export interface DesignPage {
  rows: ListedDesign[]
  /** How many fit the search, by kind. */
  counts: Partial<Record<DesignKind, number>>
  /** Whether the list holds what is for administrators. */
  isAdmin: boolean
}

export const designPageSize = 50
export type DesignOrder = 'title' | 'code' | 'saver' | 'saved'
