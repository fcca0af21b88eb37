import 'element-plus/theme-chalk/el-radio-group.css'
import 'element-plus/theme-chalk/el-radio-button.css'

export {
  ElRadioButton as KitRadioButton,
  ElRadioGroup as KitRadioGroup,
} from 'element-plus/es/components/radio/index'
