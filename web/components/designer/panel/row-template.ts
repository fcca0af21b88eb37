/*
 * Lets a designer write the HTML that shows one row of data, and brings two sample templates for
 * it. A button made by `rowTemplate` hands its record and key to `openRowTemplate`, which opens
 * the code dialog on the stored text. The text goes back through `panel.edit` when the dialog is
 * confirmed, and the same key tells the button whether a template is there.
 */
import type { Panel } from './panel'
import { action, type Editor, type Target } from './rows'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

/** Edits the markup that shows a row. */
export function openRowTemplate(target: Target, path: string, panel: Panel, example?: string): void {
  // An absent or null key becomes '' at once and stays so if the dialog is cancelled. `path` must
  // be a plain key: it is an index here, while `panel.edit` would read 'a.b' as two levels.
  target[path] ??= ''
  panel.openCode({
    title: '显示模板定义(参数:row)',
    language: 'html',
    text: textOf(target[path]),
    note: `示例：<el-link>{{row['cinvcode']}}</el-link>`,
    example: example && getLang(example),
    keep: (text) => panel.edit(target, path, text),
  })
}

/** A row as a card. The classes stand in `css/userdef.css`. */
export const cardExample = `<!-- 系统预置css位于zolva/css/userdef.css 中 -->
<el-card>
  <div class="zolvarowitem_head">
    <!-- 标题字段 -->
    <span class="title">{{row.ccusname}}</span>
    <!-- 状态字段 -->
    <el-tag type="success" size="small" style="float:right">{{row.cstate}}</el-tag>
  </div>
  <!-- 字段列表 -->
  <div class="zolvarowitem_content">
    <div class="item"><span class="title">单号：</span><span class="des">{{row.ccode}}</span></div>
    <div class="item"><span class="title">类型：</span><span class="des">{{row.cbilltype}}</span></div>
    <!-- 突出显示内容 -->
    <div class="item"><span class="title">金额：</span><span class="des primay">1000</span></div>
  </div>
  <!-- 操作按钮 -->
  <div class="zolvarowitem_foot">
    <el-link type="primary">再次下单</el-link>
    <el-link type="primary">查看单据</el-link>
  </div>
</el-card>
`

/** For the pop-up of a calendar's entry. */
export const eventExample = `<el-card>
  <template #header>{{row.title}}</template>
  <div class="zolvarowitem_content">
    <div class="item">
      <span class="title" style="width:70px">时间：</span>
      <span class="des">{{getDateTime1(row.start)}} 至 {{getDateTime1(row.end)}}</span>
    </div>
    <div class="item">
      <span class="title" style="width:70px">会议室：</span>
      <span class="des">{{row.cmeetingcname}}</span>
    </div>
  </div>
</el-card>
`

/** The button that opens it; green once there is a template. */
export const rowTemplate = (path: string, example?: string): Editor =>
  action('定义模板', (target, panel) => openRowTemplate(target, path, panel, example), path)
