import 'element-plus/theme-chalk/el-carousel.css'
import 'element-plus/theme-chalk/el-carousel-item.css'
import './texts'

export {
  ElCarousel as KitCarousel,
  ElCarouselItem as KitCarouselItem,
} from 'element-plus/es/components/carousel/index'
