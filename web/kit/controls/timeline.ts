import 'element-plus/theme-chalk/el-timeline.css'
import 'element-plus/theme-chalk/el-timeline-item.css'

export {
  ElTimeline as KitTimeline,
  ElTimelineItem as KitTimelineItem,
} from 'element-plus/es/components/timeline/index'
