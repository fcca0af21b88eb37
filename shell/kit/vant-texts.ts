/*
 * Hands translated wording to Vant's own controls through one effect, which runs again when a
 * reactive value read by the lookups changes.
 */
import { Locale } from 'vant'
import { watchEffect } from 'vue'
import { getLang } from '@shell/lib/language'

/**
 * The template is translated before the numbers go in: "{0}年{1}月" with 2026 and 3 becomes
 * "2026年3月" where the translation keeps it.
 */
const filled = (text: string, ...values: number[]) =>
  values.reduce((filling, value, index) => filling.replace(`{${index}}`, String(value)), getLang(text))

/** What Vant's controls say by themselves comes from the company's translations too. */
export function translateVant(): void {
  watchEffect(() => {
    const texts = {
      cancel: getLang('取消'),
      confirm: getLang('确定'),
      loading: getLang('加载中...'),
      vanCalendar: {
        start: getLang('开始'),
        end: getLang('结束'),
        weekdays: getLang('日 一 二 三 四 五 六').split(' '),
        // Looked up when the calendar calls it, not when the effect runs.
        monthTitle: (year: number, month: number) => filled('{0}年{1}月', year, month),
      },
      vanPullRefresh: { pulling: getLang('下拉即可刷新...'), loosing: getLang('释放即可刷新...') },
    }
    // Vant's default language is zh-CN, so its texts are replaced under that key whatever language
    // they are in.
    Locale.add({ 'zh-CN': texts })
  })
}
