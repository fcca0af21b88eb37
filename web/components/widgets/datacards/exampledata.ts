/** The ten kinds of data cards. */

export interface CardEntry {
  /**
   * Open to any field because each kind has its own set, and unknown because values come straight
   * from rows: a count may be 33 or '3,000'.
   */
  [field: string]: unknown
  /**
   * Cards made from rows call the widget's itemClick1 here, and examples do nothing. Price cards
   * made from rows have no click at all, so callers must allow for its absence.
   */
  click?(item: unknown): void
}

/** What a group of cards is drawn from. */
export interface CardOption {
  /** Numbers count up. */
  animation?: unknown
  /** Columns that a card takes, of 24. */
  span?: unknown
  /** The same on a phone. */
  span1?: unknown
  /** Of its numbers. */
  decimals?: unknown
  /**
   * In the order in which the cards stand. Empty when there are no rows or the type has no entry
   * in cardKinds.
   */
  data: CardEntry[]
}

/**
 * One function shared by all example cards, so that clicking them in the designer runs no script.
 */
const nothing = (): void => undefined

/**
 * Leaves span out altogether when it is undefined, as for data-tabs, so the design's own span is
 * then the only one.
 */
function example(span: number | undefined, entries: Record<string, unknown>[]): CardOption {
  // The click stands first, so an entry that brought its own would keep it. Spreading an undefined
  // span adds no key.
  return { ...(span && { span }), data: entries.map((entry) => ({ click: nothing, ...entry })) }
}

/**
 * The keys matter more than the values: rowEntries reads the fields that a kind's first example
 * has, so this is what lets a design name fields for href and target.
 */
const link = { href: '', target: '' }
/**
 * Both the fallback colour of data-progress and the colour of its first example.
 */
const violet = 'rgb(178, 159, 255)'
const green = 'rgb(24, 146, 108)'
const blue = 'rgb(38, 120, 212)'
const orange = 'rgb(207, 104, 28)'

/**
 * Makes subtitle and allcount fields of data-tabs, which rows can then fill as well.
 */
const total = { subtitle: '实时', allcount: 10222 }
/**
 * Includes link, so the data-cardtext examples have href and target besides content and date.
 */
const note = { content: '本周任务已全部完成,请查收附件。', date: '1天前', ...link }
/**
 * An array, like the list that priceEntries gathers from rows. The four price examples share it,
 * so changing it in place would change them all.
 */
const services = ['基础报表', '数据导出', '在线客服', '每日备份']

/**
 * The example does double duty: designers see it, and the keys of its first card decide which
 * fields rowEntries reads from rows. A field that only later cards have isn't read, apart from
 * append, title and price, which rowEntries adds itself.
 */
export interface CardKind {
  /** What a card has whose design names no field for it. */
  icon?: string
  /**
   * Counts only when the design names no colour field. A named field that is empty in a row gives
   * the word green instead: a data-box without that option is rgb(49, 180, 141), but one with an
   * empty value is green.
   */
  color?: string
  /** What designers see; its cards have all the fields of their kind. */
  example: CardOption
}

/** By the type of control. */
export const cardKinds: Record<string, CardKind> = {
  'data-tabs': {
    color: 'rgb(27, 201, 142)',
    example: example(undefined, [
      { title: '分类统计', count: 7993, text: '当前分类总记录数', color: green, key: '类', ...total },
      { title: '附件统计', count: 3112, text: '当前上传的附件数', color: orange, key: '附', ...total },
      { title: '文章统计', count: 908, text: '已发表的文章数', color: blue, key: '文', ...total },
    ]),
  },
  'data-box': {
    icon: 'el-icon-warning',
    color: 'rgb(49, 180, 141)',
    example: example(6, [
      { title: '错误日志', count: 12332, icon: 'el-icon-warning', color: green, ...link },
      { title: '数据展示', count: 33, icon: 'el-icon-view', color: blue, ...link },
      { title: '权限管理', count: 2223, icon: 'el-icon-setting', color: 'rgb(117, 56, 199)', ...link },
      { title: '权限管理', count: 2223, icon: 'el-icon-setting', color: 'rgb(117, 56, 199)', ...link },
    ]),
  },
  'data-cardtext': {
    icon: 'el-icon-mobile-phone',
    color: 'yellow',
    example: example(6, [
      { title: '小林', name: '文件上传', icon: 'el-icon-mobile-phone', color: orange, ...note },
      { title: '小周', name: '合同审批', icon: 'el-icon-document', color: blue, ...note },
      { title: '小何', name: '库存盘点', icon: 'el-icon-goods', color: green, ...note },
      { title: '小郑', name: '客户回访', icon: 'el-icon-phone', color: 'rgb(117, 56, 199)', ...note },
    ]),
  },
  'data-display': {
    example: example(6, [
      { title: '日活跃数', count: 100, ...link },
      { title: '月活跃数', count: '3,000', ...link },
      { title: '年活跃数', count: '20,000', ...link },
      { title: '总活跃数', count: '40,000', ...link },
    ]),
  },
  'data-icons': {
    icon: 'el-icon-tickets',
    example: example(4, [
      { title: '今日访问', count: 12678, icon: 'el-icon-tickets', ...link },
      { title: '今日注册', count: 125, icon: 'el-icon-user', ...link },
      { title: '今日订单', count: 846, icon: 'el-icon-goods', ...link },
      { title: '今日评论', count: 2168, icon: 'el-icon-edit', ...link },
      { title: '今日评论', count: 2168, icon: 'el-icon-edit', ...link },
      { title: '今日评论', count: 2168, icon: 'el-icon-edit', ...link },
    ]),
  },
  'data-progress': {
    color: violet,
    example: example(6, [
      { title: '订单完成率', count: 32, color: violet, ...link },
      { title: '按时交付率', count: 89, color: green, ...link },
      { title: '库存周转率', count: 54, color: blue, ...link },
      { title: '客户满意率', count: 96, color: orange, ...link },
    ]),
  },
  'data-rotate': {
    icon: 'el-icon-warning',
    color: 'rgb(49, 180, 141)',
    example: example(8, [
      { title: '新订单', count: '150', icon: 'el-icon-goods', color: green },
      { title: '跳出率', count: '53%', icon: 'el-icon-view', color: orange },
      { title: '注册用户', count: '44', icon: 'el-icon-user', color: blue },
    ]),
  },
  'data-panel': {
    icon: 'el-icon-message',
    color: '#00a7d0',
    example: example(8, [
      { title: 'New Visits', count: '102,400', icon: 'el-icon-view', color: '#00a7d0' },
      { title: 'Messages', count: '81,212', icon: 'el-icon-message', color: green },
      { title: 'Purchases', count: '9,280', icon: 'el-icon-goods', color: orange },
    ]),
  },
  'data-price': {
    example: example(6, [
      { title: '体验版', price: 20, append: '元/月', list: services },
      { title: '标准版', price: 30, append: '元/月', list: services },
      { title: '专业版', price: 40, append: '元/月', list: services },
      { title: '企业版', price: 50, append: '元/月', list: services },
    ]),
  },
  'data-img': {
    example: example(8, [
      { name: '小林', src: 'img/card-1.jpg', text: '山间的清晨,适合出发。', ...link },
      { name: '小周', src: 'img/card-3.jpg', text: '山间的清晨,适合出发。', ...link },
      { name: '小何', src: 'img/card-4.jpg', text: '山间的清晨,适合出发。', ...link },
    ]),
  },
}
