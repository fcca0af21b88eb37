import 'dayjs/locale/zh-cn'
import chinese from 'element-plus/es/locale/lang/zh-cn'
import usual from 'element-plus/es/locale/lang/en'

/** The kit takes its own texts from this table wherever it draws something, also outside the page's tree. */
Object.assign(usual, chinese)
